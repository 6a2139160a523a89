/*
 * Keeps the user's choice of sessions and runs their import as one batch. The selection is a set
 * of ids; what can really be imported is worked out from it at each render, against the listed
 * sessions. A run takes as many as the quota allows, matches their folders to projects, and hands
 * both to importBatch, which reports back per session. Afterwards the selection, the notice, the
 * toast, the quota and the rest of the app are brought up to date from its result.
 */
import type { LocalImportPort, LocalSession } from '@qd/core/platform/localImport.ts';
import { useCallback, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useRegisteredDevice } from '#app/platformHooks.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import { notifyImported } from '../notifyImported.ts';
import type { ImportQuota } from '../useImportQuota.ts';
import { useLeaveSignal } from '../useLeaveSignal.ts';
import { batchNotice, importBatch, type BatchResult } from './importBatch.ts';
import { localImportIO } from './importSession.ts';
import type { ImportJob } from './LocalSessionRow.tsx';
import { importTitle, isImportable } from './localSessions.ts';
import { localTexts as texts } from './localTexts.ts';
import { matchLocalProjects } from './matchLocalProjects.ts';

const NO_IDS: ReadonlySet<string> = new Set();

export interface SelectedImportOptions {
  port: LocalImportPort;
  /** What the user can choose from now. */
  listed: readonly LocalSession[];
  quota: ImportQuota;
  markImported: (ids: Iterable<string>) => void;
}

/** Which of the listed sessions the user has chosen, and how their import goes. */
export function useSelectedImport({ port, listed, quota, markImported }: SelectedImportOptions) {
  const t = useT();
  const toast = useToast();
  const { api, bus } = useAppServices();
  const deviceId = useRegisteredDevice();
  const leaveSignal = useLeaveSignal();
  const [selected, setSelected] = useState(NO_IDS);
  const [jobs, setJobs] = useState<ReadonlyMap<string, ImportJob>>(new Map());
  const [isBusy, setIsBusy] = useState(false);
  const [notice, setNotice] = useState('');

  // In the order of the scan: when the quota ends, the newest ones are in.
  const chosen = listed.filter((session) => isImportable(session) && selected.has(session.id));
  const io = localImportIO(port);

  // Changes a copy inside the state updater, so several calls before the next render add up
  // instead of overwriting each other.
  const select = useCallback((ids: readonly string[], isOn: boolean) => {
    setSelected((current) => {
      const next = new Set(current);
      for (const id of ids) {
        if (isOn) next.add(id);
        else next.delete(id);
      }
      return next;
    });
  }, []);

  function setJob(id: string, job: ImportJob | undefined): void {
    setJobs((current) => {
      const next = new Map(current);
      if (job) next.set(id, job);
      else next.delete(id);
      return next;
    });
  }

  async function importSelected(): Promise<void> {
    // With five sessions chosen and two imports left, the first two are attempted and the other
    // three are counted as skipped below.
    const attempted = chosen.slice(0, quota.left);
    if (!io || isBusy || attempted.length === 0) return;
    const signal = leaveSignal();
    setIsBusy(true);
    setNotice('');
    const result = await importBatch(attempted, {
      io,
      signal,
      call: api.call,
      dailyLimit: quota.limit,
      projects: await matchLocalProjects(
        attempted.map(({ cwd }) => cwd),
        { call: api.call, pathHashes: port.pathHashes, deviceId },
      ),
      onStart: ({ id }) => setJob(id, 'running'),
      onEnd({ id }, outcome) {
        // A job stays only for a failure without a chat, so that the row can tell of it. A refusal
        // that names the chat of an earlier import clears the job and counts as imported, just
        // like a new success.
        setJob(id, outcome.sessionId || outcome.ok ? undefined : outcome);
        if (outcome.sessionId) markImported([id]);
      },
    });
    if (!result) return;
    const skipped = chosen.slice(attempted.length).map(({ id }) => id);
    // Replaces the whole selection: what failed or was skipped stays chosen, so the next run takes
    // up just these, and what went in is no longer ticked.
    setSelected(new Set([...result.failedIds, ...skipped]));
    setIsBusy(false);
    setNotice(batchNotice(result, skipped.length));
    tellOf(result);
    void quota.reload();
    void notifyImported(bus, [
      ...result.imported.map(({ chatId }) => chatId),
      ...result.earlierChatIds,
    ]);
  }

  function tellOf({ imported }: BatchResult): void {
    const [first] = imported;
    // Without a new chat there is no toast; the notice set before has to tell the result.
    if (!first) return;
    if (imported.length > 1) {
      toast(t(texts.importedCount, { n: imported.length }));
      return;
    }
    const open = () =>
      bus.call('session.focus', { sessionId: first.chatId }).catch(() => {
        // It stands in the sidebar too.
      });
    toast(t(texts.importedOne, { title: importTitle(first.session) }), {
      action: { label: t(commonWords.open), onClick: () => void open() },
    });
  }

  return {
    /** For the checkboxes. */
    selection: { selected, disabled: isBusy, onSelect: select },
    clearSelection: () => setSelected(NO_IDS),
    chosenCount: chosen.length,
    canImport: io !== undefined,
    importSelected,
    jobs,
    isBusy,
    notice,
  };
}
