import type { ListExecRecordsResponse } from '@qd/contracts/machine.ts';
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

  useEffect(() => {
    let isGone = false;
    async function readPages(): Promise<void> {
      let cursor: string | undefined;
      for (let page = 1; page <= MAX_PAGES; page += 1) {
        const answer: ListExecRecordsResponse = await call('machine.ListExecRecords', {
          ...(workspaceId && { workspace_id: workspaceId }),
          machine_id: machineId,
          limit: PAGE_SIZE,
          ...(sessionId && { session_id: sessionId }),
          ...(cursor && { cursor }),
        });
        if (isGone) return;
        const isFirst = page === 1;
        setRecords(({ rows = [], processes }) => ({
          rows: [...(isFirst ? [] : rows), ...answer.items.map(execRecordToRequest)],
          processes: isFirst ? (answer.status?.background_processes ?? 0) : processes,
        }));
        cursor = answer.next_cursor;
        if (!cursor) return;
      }
    }
    readPages().catch((error: unknown) => {
      if (isGone) return;
      const why = errorTextPair(error);
      setRecords(({ rows = [], processes }) => ({
        rows,
        processes,
        error: formatPair(LOAD_FAILED, { why }),
      }));
    });
    return () => {
      isGone = true;
    };
  }, [call, workspaceId, machineId, sessionId]);
  return records;
}
