import { createContext, use, useCallback, useState, type ReactNode } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import { createNotices, type Notices } from './createNotices.ts';
import type { ErrorNotice } from './errorNotice.ts';
import type { NoticeHandlers } from './noticeStack.ts';

const NoticesContext = createContext<Notices | undefined>(undefined);

export interface NoticeProviderProps extends Pick<NoticeHandlers, 'act'> {
  children: ReactNode;
}

/** Keeps the notices of all pages inside, also of those that aren't open. */
export function NoticeProvider({ act, children }: NoticeProviderProps) {
  const latestAct = useLatest(act);
  const [notices] = useState(() =>
    createNotices({ act: act && ((action) => latestAct.current?.(action)) }),
  );
  return <NoticesContext value={notices}>{children}</NoticesContext>;
}

/** Undefined outside a provider, where notices go nowhere. */
export function useNotices(): Notices | undefined {
  return use(NoticesContext);
}

export type PushNotice = (scope: string, notice: ErrorNotice, handlers?: NoticeHandlers) => void;

/** Shows a failure among the notices of a page: its scope names the page. */
export function usePushNotice(): PushNotice {
  return useNotices()?.push ?? ignore;
}

/**
 * Call it when the user chooses anew: a notice of an earlier choice would try that again by itself, and
 * undo this one.
 */
export function useOutdateNotices(): (scope: string, source: string) => void {
  const notices = useNotices();
  return useCallback(
    (scope, source) => notices?.dispatch(scope, { type: 'outdate', source }),
    [notices],
  );
}

function ignore(): void {}
