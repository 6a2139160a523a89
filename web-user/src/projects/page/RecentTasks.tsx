import type { Session } from '@qd/contracts/session.ts';
import { memo, useMemo, type ReactNode } from 'react';
import { Link } from 'react-router';
import { useSessionsById } from '#app/session-lists/index.ts';
import {
  BACKGROUND_TEXT,
  hasBackgroundSubagents,
  sessionActivityTime,
  mergeSessionState,
  NEEDS_INPUT,
  relativeTime,
  useShownTitle,
} from '#app/sessions/index.ts';
import { userDisplayName, userInitial, useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Avatar, Button, Icon, SettingsSection } from '#kit/ui/index.ts';
import '../code/code.css';
import { isOpenSession } from '../list/index.ts';
import { projectTexts } from '../texts.ts';
import { pageTexts as texts } from './pageTexts.ts';

/** The others are a click away, so that a project with many never draws them all at once. */
const MAX_TASKS = 6;

export interface RecentTasksProps {
  projectId: string;
  /** The project's, the latest first. */
  sessions: readonly Session[];
  renderTask: (session: Session) => ReactNode;
  onNewTask: () => void;
}

export function RecentTasks({ projectId, sessions, renderTask, onNewTask }: RecentTasksProps) {
  const t = useT();
  const byId = useSessionsById();
  const tasks = useMemo(
    () =>
      sessions
        .map((session) => mergeSessionState(session, byId.get(session.session_id)))
        .filter(isOpenSession)
        .slice(0, MAX_TASKS),
    [sessions, byId],
  );

  return (
    <section aria-label={t(texts.recentTasks)}>
      <SettingsSection
        title={t(texts.recentTasks)}
        actions={
          tasks.length > 0 && (
            <Link to={`/activity?project=${encodeURIComponent(projectId)}`}>
              {t(projectTexts.viewAll)}
            </Link>
          )
        }
      />
      <div className="sgroup pc-card">
        {tasks.map(renderTask)}
        {tasks.length === 0 && (
          <div className="empty">
            <Icon name="chat" size={22} />
            <b>{t(texts.noTasks)}</b>
            <p>{t(texts.noTasksSub)}</p>
            <Button size="sm" onClick={onNewTask}>
              {t(texts.newTask)}
            </Button>
          </div>
        )}
      </div>
    </section>
  );
}

export const RecentTaskRow = memo(function RecentTaskRow({ session }: { session: Session }) {
  const { session_id, created_by, turn_count } = session;
  const t = useT();
  const { user } = useWorkspace();
  const title = useShownTitle(session);
  const isMine = !created_by || created_by === user.user_id;
  const facts = [
    isMine && userDisplayName(user, t),
    turn_count !== undefined && t(texts.turns, { n: turn_count }),
  ].filter(Boolean);

  return (
    <Link className="pc-row" to={`/sessions/${encodeURIComponent(session_id)}`}>
      <span className="pc-av">
        <Avatar initial={isMine ? userInitial(user, t) : '?'} />
      </span>
      <span className="tx">
        <b className="cut">{title}</b>
        {facts.length > 0 && <small className="cut">{facts.join(' · ')}</small>}
      </span>
      <TaskState session={session} />
      <time>{t(relativeTime(sessionActivityTime(session)))}</time>
    </Link>
  );
});

function TaskState({ session }: { session: Session }) {
  const t = useT();
  switch (session.state) {
    case 'queued':
    case 'starting':
    case 'running':
      return <small className="pr-run">{t(texts.stRunning)}</small>;
    case 'waiting':
    case 'paused':
      return <small className="pr-wait">{t(NEEDS_INPUT)}</small>;
    default:
      return hasBackgroundSubagents(session) ? (
        <small className="pr-run">{t(BACKGROUND_TEXT)}</small>
      ) : null;
  }
}
