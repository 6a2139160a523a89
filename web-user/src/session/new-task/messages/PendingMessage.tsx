import { useCallback, useMemo } from 'react';
import type { PendingNewTask } from '#app/shell/index.ts';
import { useLatest } from '#kit/ui/index.ts';
import { LocalMessage, LocalMessages } from './LocalMessage.tsx';

export interface PendingMessageProps {
  pending: PendingNewTask;
  onRetry: (pending: PendingNewTask) => void;
}

/** The first message of a task whose session is being created, or couldn't be. */
export function PendingMessage({ pending, onRetry }: PendingMessageProps) {
  const latest = useLatest({ pending, onRetry });
  const retry = useCallback(() => latest.current.onRetry(latest.current.pending), [latest]);
  const { status, error, errorMsg } = pending;
  const outbox = useMemo(
    () => ({ outbox: status, outboxError: error, outboxErrorMsg: errorMsg }),
    [status, error, errorMsg],
  );
  return (
    <LocalMessages onRetry={retry}>
      <LocalMessage message={pending} outbox={outbox} />
    </LocalMessages>
  );
}
