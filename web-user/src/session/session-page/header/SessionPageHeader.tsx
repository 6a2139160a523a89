import { useState } from 'react';
import { useChatTitle } from '#app/session-lists/index.ts';
import { sessionViewTexts as texts } from '#app/sessions/index.ts';
import { PageHeader } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton } from '#kit/ui/index.ts';
import { SessionTimersEntry } from '#schedules/timers/index.ts';
import type { SessionPane } from '../../split/index.ts';
import { TaskSummaryButton } from '../../task-summary/index.ts';
import type { Transcript } from '../transcript/useTranscript.ts';
import type { OpenChat } from '../useOpenChat.ts';
import { SessionHeader } from './SessionHeader.tsx';
import { SessionMenuButton } from './SessionMenuButton.tsx';
import { SessionPaneHeader } from './SessionPaneHeader.tsx';

export interface SessionPageHeaderProps {
  chat: OpenChat;
  pane: SessionPane | undefined;
  transcript: Transcript;
}

/** The top of a session's page, whatever stands in that by now. */
export function SessionPageHeader({ chat, pane, transcript }: SessionPageHeaderProps) {
  const { sessionId, session, conversation, can, sides, menuButton } = chat;
  const { forks, markdown } = transcript;
  const t = useT();
  const titleOf = useChatTitle();
  const [renaming, setRenaming] = useState(false);
  const [timersOpen, setTimersOpen] = useState(false);

  if (!session) {
    const close = pane && (
      <IconButton icon="close" label={t(texts.closePane)} onClick={pane.onClose} />
    );
    return <PageHeader inline={pane !== undefined} actions={close} />;
  }
  if (pane?.active === false) {
    return (
      <SessionPaneHeader title={titleOf(session)} state={session.state} onClose={pane.onClose} />
    );
  }
  const drawer = pane ? undefined : sides.drawer;
  const extras = {
    markdown,
    forkSeq: forks.lastSeq,
    forkWhy: forks.why,
    onSideChat: can.sideChat ? sides.sideChat.open : undefined,
    onRename: () => setRenaming(true),
    onTimers: () => setTimersOpen(true),
  };
  return (
    <SessionHeader
      session={session}
      pane={pane}
      drawer={drawer}
      renaming={renaming}
      setRenaming={setRenaming}
      onRenamed={() => void conversation.reloadSession()}
      timers={
        <SessionTimersEntry
          sessionId={sessionId}
          open={timersOpen}
          setOpen={setTimersOpen}
          fallbackFocus={menuButton}
        />
      }
      actions={
        <>
          <SessionMenuButton session={session} extras={extras} anchor={menuButton} />
          {drawer && <TaskSummaryButton sessionId={sessionId} drawer={drawer} />}
        </>
      }
    />
  );
}
