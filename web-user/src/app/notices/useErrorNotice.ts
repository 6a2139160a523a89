import { useEffect, useMemo } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import type { Notices } from './createNotices.ts';
import { noticeKey, type ErrorNotice } from './errorNotice.ts';
import { NOTICE_EXIT_MS, NOTICE_OK_MS } from './NoticeClock.tsx';
import { useNotices } from './NoticeProvider.tsx';
import type { NoticeHandlers } from './noticeStack.ts';

export interface ErrorNoticeOptions {
  handlers?: NoticeHandlers;
  /** A failure that is over shows as resolved before its notice goes. */
  recover?: boolean;
}

/** Shows a failure for as long as it is given. Another one takes its place. */
export function useErrorNotice(
  scope: string,
  notice: ErrorNotice | null,
  options: ErrorNoticeOptions = {},
): void {
  const notices = useNotices();
  const follower = useMemo(() => notices && createFollower(notices), [notices]);
  const latest = useLatest({ notice, options });
  const key = notice && noticeKey(notice);

  useEffect(() => {
    follower?.follow(scope, latest.current.notice, latest.current.options);
  }, [follower, latest, scope, key]);
  useEffect(() => follower?.stop, [follower]);
}

/** Keeps at most one notice in step with a failure that comes, changes and ends. */
function createFollower(notices: Notices) {
  let shown: { scope: string; id: string } | undefined;
  /** Take away at once what still shows as resolved. */
  const removals = new Set<() => void>();

  function follow(
    scope: string,
    notice: ErrorNotice | null,
    { handlers, recover = false }: ErrorNoticeOptions,
  ): void {
    withdraw(recover && !notice);
    if (notice) shown = { scope, id: notices.push(scope, notice, handlers) };
  }

  function withdraw(asResolved: boolean): void {
    if (!shown) return;
    const { scope, id } = shown;
    shown = undefined;
    // After a retry that worked, the notice goes by itself.
    if (notices.find(scope, id)?.state === 'ok') return;

    const remove = () => notices.dispatch(scope, { type: 'remove', id });
    if (!asResolved) {
      remove();
      return;
    }
    notices.dispatch(scope, { type: 'retryOk', id });
    removals.add(remove);
    setTimeout(() => {
      removals.delete(remove);
      remove();
    }, NOTICE_OK_MS + NOTICE_EXIT_MS);
  }

  function stop(): void {
    withdraw(false);
    for (const remove of removals) remove();
  }

  return { follow, stop };
}
