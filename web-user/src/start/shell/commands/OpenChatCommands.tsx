import type { Session } from '@qd/contracts/session.ts';
import { selectSession } from '@qd/core/stores/sessions.ts';
import type { ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useCaps } from '#app/platformHooks.ts';
import { useShellActions, type HasPage } from '#app/shell/index.ts';
import { useShortcut, type ShortcutHandler } from '#app/shortcuts/index.ts';
import { useStore } from '#app/useStore.ts';
import { useSessionCommands } from '#sidebar/session-menu/index.ts';

export interface OpenChatCommandsProps {
  openId: string | undefined;
  hasPage: HasPage;
  /** Split view has a command of its own for closing. */
  inSplit: () => boolean;
}

/**
 * What keys and command menu do to the open chat, also to one too old for the lists. It follows that
 * chat, so that the shell need not.
 */
export function OpenChatCommands({ openId = '', ...props }: OpenChatCommandsProps): ReactNode {
  const session = useStore(useAppServices().stores.sessions, selectSession(openId));
  const isOver = !session || session.state === 'archived' || session.state === 'deleted';
  return !isOver && <Commands session={session} {...props} />;
}

interface CommandsProps extends Omit<OpenChatCommandsProps, 'openId'> {
  session: Session;
}

function Commands({ session, hasPage, inSplit }: CommandsProps): null {
  const navigate = useNavigate();
  const { isClient } = useCaps();
  const { renameSession } = useShellActions();
  const { runSessionAction, toggleRead, copySessionText, openInNewTab } = useSessionCommands();

  const command = (run: (chat: Session) => unknown): ShortcutHandler => ({
    run: () => void run(session),
  });

  useShortcut(
    'close',
    hasPage('/') ? { when: () => !inSplit(), run: () => void navigate('/') } : null,
  );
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
    session.standalone ? null : command((chat) => copySessionText(chat, 'workdir')),
  );
  // The desktop app has one window, and its pages open nowhere else.
  useShortcut('newWindow', isClient ? null : command(openInNewTab));
  return null;
}
