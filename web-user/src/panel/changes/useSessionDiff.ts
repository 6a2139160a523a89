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

interface Loaded {
  key: string;
  files: readonly SessionDiffFile[];
}

const byPath = new Intl.Collator();

/** What a session changed. Asked for again when `refreshKey` changes, since there may be more then. */
export function useSessionDiff(
  sessionId: string,
  range: SessionDiffRange,
  refreshKey: number,
): SessionDiff {
  const call = useFilesCall();
  const last = useRef<Loaded>(undefined);
  const key = `${sessionId} ${range}`;
  const { data, error, loading, reload } = useAsyncData(async (): Promise<Loaded> => {
    const request = { session_id: sessionId, range };
    const { files = [] } = await call('project.SessionDiff', request);
    const before = last.current?.key === key ? last.current.files : undefined;
    last.current = { key, files: keepUnchanged(before, files) };
    return last.current;
  }, [call, key, refreshKey]);

  const current = data?.key === key ? data.files : undefined;
  const files = useMemo(
    () => current?.map(changedFile).toSorted((a, b) => byPath.compare(a.file.path, b.file.path)),
    [current],
  );
  // While another list loads, an error is that of the one before.
  return { files, error: current || !loading ? error : undefined, reload: () => void reload() };
}
