/*
 * Loads a machine's execution records page by page and gives React the list as it grows. Each page
 * is converted to requests and added to what was read before, so the rows show up before the last
 * page is in. An error joins the rows already read instead of replacing them.
 */
import { readPages } from '@qd/core/api/pages.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { errorTextPair } from '#app/services/errorText.ts';
import type { ExecRequest } from '../execViews.ts';
import { execRecordToRequest } from './requestText.ts';

const LOAD_FAILED: TextPair = {
  zh: '读取执行记录失败：{why}',
  en: 'Couldn’t load execution logs: {why}',
};
const PAGE_SIZE = 50;
const MAX_PAGES = 10;

export interface ExecRecords {
  /** Newest first. Unset until the first page is there. */
  rows: readonly ExecRequest[] | undefined;
  processes: number;
  error?: TextPair;
}

export interface ExecRecordsQuery {
  workspaceId?: string;
  machineId: string;
  sessionId?: string;
}

/** What the service knows of a machine's work: the last 500 requests, a page after the other. */
export function useExecRecords({
  workspaceId,
  machineId,
  sessionId,
}: ExecRecordsQuery): ExecRecords {
  const { call } = useAppServices().api;
  const [records, setRecords] = useState<ExecRecords>({ rows: undefined, processes: 0 });

  // A change of machine, workspace or session starts a new read; the cleanup flags the old one, so
  // a late page can't overwrite the new rows.
  useEffect(() => {
    let isGone = false;
    // Kept outside the React state so that the error handler can reach it: if page 3 fails, the
    // 100 rows of two full pages stay.
    let read = { rows: [] as readonly ExecRequest[], processes: 0 };
    async function readRecords(): Promise<void> {
      const load = (cursor?: string) =>
        call('machine.ListExecRecords', {
          workspace_id: workspaceId,
          machine_id: machineId,
          limit: PAGE_SIZE,
          session_id: sessionId,
          cursor,
        });
      for await (const { items, status } of readPages(load, { maxPages: MAX_PAGES })) {
        if (isGone) return;
        // A page without a status keeps the last known process count.
        read = {
          rows: [...read.rows, ...items.map(execRecordToRequest)],
          processes: status?.background_processes ?? read.processes,
        };
        setRecords(read);
      }
    }
    readRecords().catch((error: unknown) => {
      const why = errorTextPair(error);
      if (!isGone) setRecords({ ...read, error: formatPair(LOAD_FAILED, { why }) });
    });
    return () => {
      isGone = true;
    };
  }, [call, workspaceId, machineId, sessionId]);
  return records;
}
