import { useEffect } from 'react';
import { prefersReducedMotion } from '#kit/ui/index.ts';
import type { Notices } from './createNotices.ts';
import type { NoticeItem } from './noticeStack.ts';

/** How long a notice says that it is resolved. */
export const NOTICE_OK_MS = 1100;
/** How long a card takes to leave. */
export const NOTICE_EXIT_MS = 160;

export interface NoticeClockProps {
  notices: Notices;
  scope: string;
  item: NoticeItem;
}

/**
 * What a notice does by itself while its page is open, whether its card shows or lies under another:
 * it counts down and tries again, tries again when the connection is back, and leaves when it is
 * resolved.
 */
export function NoticeClock({ notices, scope, item }: NoticeClockProps) {
  const { id, state, effect, left, look, handlers } = item;
  const isWaiting = state === 'failed' && effect !== 'out' && handlers.retry !== undefined;
  const secondsLeft = isWaiting ? left : undefined;

  useEffect(() => {
    if (effect !== 'out') return undefined;
    const exitMs = prefersReducedMotion() ? 0 : NOTICE_EXIT_MS;
    return after(exitMs, () => notices.dispatch(scope, { type: 'remove', id }));
  }, [notices, scope, id, effect]);

  useEffect(() => {
    if (state !== 'ok') return undefined;
    return after(NOTICE_OK_MS, () => notices.dispatch(scope, { type: 'leave', id }));
  }, [notices, scope, id, state]);

  useEffect(() => {
    if (secondsLeft === undefined) return undefined;
    if (secondsLeft > 0) {
      return after(1000, () => notices.dispatch(scope, { type: 'tick', id }));
    }
    void notices.retry(scope, id);
    return undefined;
  }, [notices, scope, id, secondsLeft]);

  useEffect(() => {
    if (!isWaiting || look.kind !== 'offline') return undefined;
    const retry = () => void notices.retry(scope, id);
    window.addEventListener('online', retry);
    return () => window.removeEventListener('online', retry);
  }, [notices, scope, id, isWaiting, look]);

  return null;
}

function after(delayMs: number, run: () => void): () => void {
  const timer = setTimeout(run, delayMs);
  return () => clearTimeout(timer);
}
