import { isAutoResumeId } from '@qd/core/domain/notices/autoResume.ts';
import type { OutboxState } from '@qd/core/realtime/outboxItems.ts';
import { useEffect } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { isSessionOpen } from '#app/sessionMemory.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { translate } from '#kit/text/language.ts';
import { useToast } from '#kit/ui/index.ts';

/** Tells of messages that couldn't be sent while their chats are out of sight: only these show it. */
export function useUnsentNotice(): void {
  const { outbox, stores, navigation } = useAppServices();
  const toast = useToast();
  useEffect(
    () =>
      outbox.store.subscribe((now, before) => {
        const wasSending = new Set(
          itemsOf(before).flatMap((item) => (item.status === 'failed' ? [] : item.clientMsgId)),
        );
        for (const { clientMsgId, sessionId, status, errorMsg } of itemsOf(now)) {
          const hasJustFailed = status === 'failed' && wasSending.has(clientMsgId);
          if (!hasJustFailed || !errorMsg || isAutoResumeId(clientMsgId)) continue;
          if (isSessionOpen(stores, sessionId)) continue;
          const open = () => navigation.goTo(`/sessions/${sessionId}`);
          const action = { label: translate(commonWords.view), onClick: open };
          toast(translate(errorMsg), { error: true, action });
        }
      }),
    [outbox, stores, navigation, toast],
  );
}

const itemsOf = ({ bySession }: OutboxState) => Object.values(bySession).flat();
