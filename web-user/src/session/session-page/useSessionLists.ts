import { selectEventWindow } from '@qd/core/stores/events.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import { useEffect, useRef } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { setSessionTitleOverride } from '#app/sessions/index.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useStore } from '#app/useStore.ts';
import type { SessionConversation } from '../useSessionConversation.ts';

/** Keeps the open session and the lists that name it in step. */
export function useSessionLists({ session, reloadSession }: SessionConversation): void {
  const { actionTick, reloadSessions } = useShellActions();
  const lastTick = useRef(actionTick);
  useEffect(() => {
    if (lastTick.current === actionTick) return;
    lastTick.current = actionTick;
    void reloadSession();
  }, [actionTick, reloadSession]);

  // Changes of state are reported to the lists, the title that the service has found isn't.
  const title = session?.title;
  const lastTitle = useRef(title);
  useEffect(() => {
    const hasChanged = lastTitle.current !== undefined && lastTitle.current !== title;
    lastTitle.current = title;
    if (hasChanged) void reloadSessions();
  }, [title, reloadSessions]);

  useFirstWords(session?.session_id ?? '');
}

/** Until the service names the chat, it is called by its first message. */
function useFirstWords(sessionId: string): void {
  const { stores } = useAppServices();
  const isWhole = useStore(
    stores.events,
    (state) => selectEventWindow(sessionId)(state)?.hasMoreBefore === false,
  );
  const words = useStore(stores.rows, (state) => {
    const first = isWhole && selectRows(sessionId)(state).find(({ kind }) => kind === 'user');
    return first && first.kind === 'user' ? first.text : '';
  });
  useEffect(() => setSessionTitleOverride(stores, sessionId, words), [stores, sessionId, words]);
}
