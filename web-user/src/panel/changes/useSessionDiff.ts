import type { SessionDiffFile, SessionDiffRange } from '@qd/contracts/diff.ts';
import { useMemo, useRef } from 'react';
import { useAsyncData } from '#app/useAsyncData.ts';
import { changedFile, keepUnchanged, type ChangedFile } from './changedFiles.ts';
import { useFilesCall } from './filesCall.tsx';

export interface SessionDiff {
  /** By path. Undefined until they are known for this session and range. */
  files: readonly ChangedFile[] | undefined;
  /** Why the latest load failed. What was there before stays. */
  error: unknown;
  reload: () => void;
}

const byPath = new Intl.Collator();

/** What a session changed. Asked for again when `refreshKey` changes, since there may be more then. */
export function useSessionDiff(
  sessionId: string,
  range: SessionDiffRange,
  refreshKey: number,
): SessionDiff {
  const call = useFilesCall();
  const last = useRef<readonly SessionDiffFile[]>(undefined);
  const { data, error, reload } = useAsyncData(
    async () => {
      const request = { session_id: sessionId, range };
      const { files: changed = [] } = await call('project.SessionDiff', request);
      last.current = keepUnchanged(last.current, changed);
      return last.current;
    },
    [call, sessionId, range],
    [refreshKey],
  );
  const files = useMemo(
    () => data?.map(changedFile).toSorted((a, b) => byPath.compare(a.file.path, b.file.path)),
    [data],
  );
  return { files, error, reload: () => void reload() };
}
