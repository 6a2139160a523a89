import type { Session } from '@qd/contracts/session.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import type { RefObject } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useShowToast } from '#app/shell/index.ts';
import type { TimelineHandle } from '../../timeline/index.ts';
import type { SessionConversation } from '../../useSessionConversation.ts';
import { spawnedParentId } from '../header/index.ts';
import type { Sides } from '../sides/useSides.ts';
import { useSessionPaneCommands } from './useSessionPaneCommands.ts';

export interface PageCommandsOptions {
  sessionId: string;
  session: Session | undefined;
  conversation: SessionConversation;
  timeline: RefObject<TimelineHandle | null>;
  sides: Sides;
  isMirror: boolean;
  canEdit: boolean;
  forkLast: (() => void) | undefined;
  sideChatOk: boolean;
  markdown: () => string | Promise<string>;
}

/** Lends the page's abilities to its keyboard commands. */
export function usePageCommands(options: PageCommandsOptions): void {
  const { sessionId, session, conversation, timeline, sides, isMirror, canEdit } = options;
  const { stores } = useAppServices();
  const { state } = session ?? {};
  const { side } = sides.drawer;

  useSessionPaneCommands({
    off: session === undefined || isMirror,
    rows: () => selectRows(sessionId)(stores.rows.getState()),
    timeline,
    showToast: useShowToast(),
    canEdit,
    running: state === 'queued' || state === 'starting' || state === 'running',
    stop: () => void conversation.stop(),
    markdown: options.markdown,
    forkLast: options.forkLast,
    parentId: session && spawnedParentId(session),
    files: sides.toggle('files'),
    changes: sides.toggle('changes'),
    preview: side === 'preview' ? sides.closePreview : sides.showPreview,
    computer: session?.control_side === 'local' ? undefined : sides.toggle('desk'),
    sideChat: options.sideChatOk ? sides.sideChat.toggle : undefined,
  });
}
