import { selectRows } from '@qd/core/stores/rows.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { spawnParentOf } from '#app/session-lists/index.ts';
import { useShowToast } from '#app/shell/index.ts';
import type { Transcript } from '../transcript/useTranscript.ts';
import type { OpenChat } from '../useOpenChat.ts';
import { useSessionPaneCommands } from './useSessionPaneCommands.ts';

/** Lends the page's abilities to its keyboard commands. */
export function usePageCommands(chat: OpenChat, { forks, markdown }: Transcript): void {
  const { sessionId, session, conversation, timeline, sides, can } = chat;
  const { stores } = useAppServices();
  const { state } = session ?? {};
  const { side } = sides.drawer;

  useSessionPaneCommands({
    off: session === undefined || chat.isMirror,
    rows: () => selectRows(sessionId)(stores.rows.getState()),
    timeline,
    showToast: useShowToast(),
    canEdit: can.edit,
    running: state === 'queued' || state === 'starting' || state === 'running',
    stop: () => void conversation.stop(),
    markdown,
    forkLast: forks.forkLast,
    parentId: session && spawnParentOf(session),
    files: sides.toggle('files'),
    changes: sides.toggle('changes'),
    preview: side === 'preview' ? sides.closePreview : sides.showPreview,
    server: session?.control_side === 'local' ? undefined : sides.toggle('desk'),
    sideChat: can.sideChat ? sides.sideChat.toggle : undefined,
  });
}
