/*
 * Starts the packing of a project's files and keeps its state: the operation id, the latest record
 * and the latest call's error. The stage is derived from these on each render, and it drives the
 * rest: while it is packing an effect polls, and another effect keeps the id in local storage as
 * long as the archive may be of use. A new view reads that id first and so picks up where the last
 * one stopped.
 */
import type { ProjectExport } from '@qd/contracts/project.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { useCallback, useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import {
  pageLocalStorage,
  readLocalStorage,
  writeLocalStorage,
} from '#app/platform/storage/localStorage.ts';
import { exportStage } from './exportStage.ts';

const POLL_MS = 3000;

const storageKey = (projectId: string) => `qd.projectExport:${projectId}`;

interface Run {
  operationId?: string;
  record?: ProjectExport;
  /** Of the latest call. */
  error?: unknown;
}

/**
 * Packs a project's files and follows how far the service is, for as long as the view is there. The next
 * view finds the archive again, until the service has removed it.
 */
export function useProjectExport(projectId: string) {
  const { call } = useAppServices().api;
  // A stored id without a record counts as packing, so the first poll starts at once and finds the
  // real stage.
  const [run, setRun] = useState((): Run => {
    const operationId = readLocalStorage(pageLocalStorage(), storageKey(projectId));
    return operationId ? { operationId } : {};
  });
  const [isBusy, setBusy] = useState(false);
  const { operationId, record, error } = run;
  const stage = exportStage(operationId, record);

  /** Answers that belong to an earlier archive are dropped. */
  const refresh = useCallback(
    async (operation_id: string) => {
      // Compares ids when the answer arrives, not when the call was made: `start` may have
      // replaced the run in between.
      const settle = (changes: Run) =>
        setRun((current) =>
          current.operationId === operation_id ? { ...current, ...changes } : current,
        );
      const params = { project_id: projectId, operation_id };
      try {
        const answer = await call('project.GetProjectExport', params);
        settle({ record: answer, error: undefined });
      } catch (failure) {
        // The old record stays in the state, but without an id the stage is idle whatever the
        // record says. Other failures leave the id alone, so polling goes on.
        if (isApiErrorCode(failure, 'NOT_FOUND')) settle({ operationId: undefined });
        else settle({ error: failure });
      }
    },
    [call, projectId],
  );

  // An idle or failed export leaves no id behind, so the next view starts fresh.
  const lastingId = stage === 'idle' || stage === 'error' ? '' : (operationId ?? '');
  useEffect(() => {
    writeLocalStorage(pageLocalStorage(), storageKey(projectId), lastingId);
  }, [projectId, lastingId]);

  const isPacking = stage === 'packing';
  useEffect(() => {
    if (!isPacking || operationId === undefined) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isOver = false;
    async function poll(id: string): Promise<void> {
      await refresh(id);
      // The next wait begins only after the answer, so polls don't overlap. The cleanup may run
      // during the call, when there is no timer to clear yet, hence the flag.
      if (!isOver) timer = setTimeout(poll, POLL_MS, id);
    }
    void poll(operationId);
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [isPacking, operationId, refresh]);

  async function start(): Promise<void> {
    setBusy(true);
    // Also makes late answers for the earlier archive miss, since their id no longer matches.
    setRun({});
    try {
      const params = { project_id: projectId };
      const { operation_id } = await call('project.ExportProject', params);
      setRun({ operationId: operation_id });
    } catch (failure) {
      // There is no id here, so the stage is idle: the error shows and the user can start again.
      setRun({ error: failure });
    }
    setBusy(false);
  }

  /** The archive is still there, but its link has become too old. */
  async function renewLink(): Promise<void> {
    if (operationId === undefined) return;
    setBusy(true);
    clearError();
    // The same call as a poll. The stage turns to ready if the new record has a link that is still
    // valid.
    await refresh(operationId);
    setBusy(false);
  }

  const clearError = () => setRun((current) => ({ ...current, error: undefined }));

  return { stage, record, error, isBusy, start, renewLink, clearError };
}
