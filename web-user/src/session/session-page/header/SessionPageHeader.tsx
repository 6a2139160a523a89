import type { Session } from '@qd/contracts/session.ts';
import { useState, type ReactNode, type RefObject } from 'react';
import { useChatTitle } from '#app/session-lists/index.ts';
import { sessionViewTexts as texts } from '#app/sessions/index.ts';
import { PageHeader, type SessionMenuExtras } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton } from '#kit/ui/index.ts';
import { SessionTimersEntry } from '#schedules/timers/index.ts';
import type { SessionPane } from '../../split/index.ts';
import { SessionHeader, type SessionHeaderProps } from './SessionHeader.tsx';
import { SessionMenuButton } from './SessionMenuButton.tsx';
import { SessionPaneHeader } from './SessionPaneHeader.tsx';

export interface SessionPageHeaderProps extends Pick<SessionHeaderProps, 'drawer' | 'onRenamed'> {
  /** Absent until it is known. */
  session: Session | undefined;
  pane: SessionPane | undefined;
  /** What the page adds to the chat's menu. */
  menu: SessionMenuExtras;
  /** The button of that menu. */
  menuButton: RefObject<HTMLButtonElement | null>;
  /** The button of the task's summary. */
  summary: ReactNode;
}

/** The top of a session's page, whatever stands in that by now. */
export function SessionPageHeader(props: SessionPageHeaderProps) {
  const { session, pane, drawer, menu, menuButton, summary, onRenamed } = props;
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
  const extras = {
    ...menu,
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
      onRenamed={onRenamed}
      timers={
        <SessionTimersEntry
          sessionId={session.session_id}
          open={timersOpen}
          setOpen={setTimersOpen}
          fallbackFocus={menuButton}
        />
      }
      actions={
        <>
          <SessionMenuButton session={session} extras={extras} anchor={menuButton} />
          {summary}
        </>
      }
    />
  );
}
