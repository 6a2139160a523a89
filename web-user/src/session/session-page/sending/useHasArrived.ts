import { selectRows } from '@qd/core/stores/rows.ts';
import { useCallback } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import type { AppServices } from '#app/appServices.ts';
import type { OpenChat } from '../useOpenChat.ts';

/** `hasArrived` for a chat, once its history tells. */
export function useHasArrived({
  sessionId,
  conversation: { historyReady },
}: OpenChat): ((text: string) => boolean) | undefined {
  const app = useAppServices();
  const test = useCallback((text: string) => hasArrived(app, sessionId, text), [app, sessionId]);
  return historyReady ? test : undefined;
}

/** Whether the text is the chat's last message, or on its way there. */
export function hasArrived(
  { stores, outbox }: Pick<AppServices, 'stores' | 'outbox'>,
  sessionId: string,
  text: string,
): boolean {
  const rows = selectRows(sessionId)(stores.rows.getState());
  const last = rows.findLast((row) => row.kind === 'user');
  return last?.text === text || outbox.list(sessionId).some((item) => item.text === text);
}
