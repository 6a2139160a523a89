import type { Session } from '@qd/contracts/session.ts';
import { selectSession } from '@qd/core/stores/sessions.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useCaps } from '#app/platformHooks.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useShortcut, type ShortcutHandler } from '#app/shortcuts/index.ts';
import { useSessionCommands } from '#sidebar/session-menu/index.ts';

/** What keys and command menu do to the open chat. */
export function OpenChatCommands({ session: listed }: { session: Session }): null {
  const { sessions } = useAppServices().stores;
  const { isClient } = useCaps();
  const { renameSession } = useShellActions();
  const { runSessionAction, toggleRead, copySessionText, openInNewTab } = useSessionCommands();

  /** Lists hear of a change later than the chat's record. */
  const command = (run: (session: Session) => unknown): ShortcutHandler => ({
    run: () => void run(selectSession(listed.session_id)(sessions.getState()) ?? listed),
  });

  useShortcut('rename', command(renameSession));
  useShortcut(
    'pin',
    command((chat) => runSessionAction(chat, chat.pinned ? 'session.Unpin' : 'session.Pin')),
  );
  useShortcut('read', command(toggleRead));
  useShortcut(
    'archive',
    command((chat) => runSessionAction(chat, 'session.Archive')),
  );
  useShortcut(
    'forkBlank',
    command((chat) => runSessionAction(chat, 'session.Fork')),
  );
  useShortcut(
    'delete',
    command((chat) => runSessionAction(chat, 'session.Delete')),
  );
  useShortcut(
    'copyLink',
    command((chat) => copySessionText(chat, 'link')),
  );
  // The folder of a chat outside any project is temporary.
  useShortcut(
    'copyDir',
    listed.standalone ? null : command((chat) => copySessionText(chat, 'workdir')),
  );
  // The desktop app has one window, and its pages open nowhere else.
  useShortcut('newWindow', isClient ? null : command(openInNewTab));
  return null;
}
