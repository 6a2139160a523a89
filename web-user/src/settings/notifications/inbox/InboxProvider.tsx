import type { Notification } from '@qd/contracts/notification.ts';
import { createContext, use, useEffect, useMemo, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { browserPage } from '#app/session-lists/index.ts';
import { useStore } from '#app/useStore.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { translate } from '#kit/text/language.ts';
import { useLang } from '#kit/text/useT.ts';
import { ToastProvider, useLatest, useToast } from '#kit/ui/index.ts';
import { createInbox, type Inbox } from './createInbox.ts';
import { inboxTexts as texts } from './inboxTexts.ts';

const InboxContext = createContext<Inbox | null>(null);

export interface InboxProviderProps {
  /** Gets each notification that comes from now on, once. */
  deliver: (notification: Notification) => void;
  children: ReactNode;
}

/** Keeps the user's notifications for the whole shell, and their number on the app's badge. */
export function InboxProvider(props: InboxProviderProps) {
  return (
    // It stands outside the shell, whose toasts it can't reach.
    <ToastProvider>
      <InboxKeeper {...props} />
    </ToastProvider>
  );
}

function InboxKeeper({ deliver, children }: InboxProviderProps) {
  const { api, realtime, platform } = useAppServices();
  const toast = useToast();
  const latest = useLatest({ deliver, toast });
  const inbox = useMemo(
    () =>
      createInbox({
        call: api.call,
        realtime,
        scheduler: sharedScheduler(),
        page: browserPage,
        deliver: (notification) => latest.current.deliver(notification),
        onReadFailure: (error) =>
          latest.current.toast(translate(texts.readFailed, { error: uiErrorText(error) }), {
            error: true,
          }),
      }),
    [api, realtime, latest],
  );
  useEffect(() => inbox.open(), [inbox]);

  // The service has written them in the language of the last request.
  const language = useLang();
  useEffect(() => void inbox.refresh(), [inbox, language]);

  const { notify } = platform;
  const unread = useStore(inbox, (state) => (state.loading ? undefined : state.unread));
  useEffect(() => {
    if (unread !== undefined) notify.setBadge(unread);
  }, [notify, unread]);
  useEffect(() => () => notify.setBadge(0), [notify]);

  return <InboxContext value={inbox}>{children}</InboxContext>;
}

export function useInbox(): Inbox {
  const inbox = use(InboxContext);
  if (!inbox) throw new Error('缺少通知上下文');
  return inbox;
}

/** How many notifications the user hasn't read. None where there is no inbox. */
export function useUnreadCount(): number {
  const inbox = use(InboxContext);
  return useStore(inbox ?? NO_INBOX, ({ unread }) => unread);
}

const nothingRead = { unread: 0 };
const NO_INBOX = { getState: () => nothingRead, subscribe: () => () => {} };
