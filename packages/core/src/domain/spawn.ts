export type SpawnStatus = 'done' | 'stopped' | 'interrupted' | 'failed' | 'waiting';

/** What the service told a parent session about one of its sub-sessions. */
export interface SpawnNote {
  title?: string;
  status?: SpawnStatus;
  summary?: string;
}
