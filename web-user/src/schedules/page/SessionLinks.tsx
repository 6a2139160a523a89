import type { Session } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { Link } from 'react-router';
import { useShownTitle } from '#app/sessions/index.ts';
import { useAnySession } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { scheduleTexts } from '../scheduleTexts.ts';

const texts = {
  sourceDeleted: { zh: '来源任务已删除', en: 'Source chat deleted' },
  unavailable: { zh: '会话已不可用', en: 'Session unavailable' },
} satisfies Record<string, TextPair>;

/** The chat that made a task. */
export function ScheduleSourceLink({ sessionId }: { sessionId: string }) {
  const t = useT();
  const session = useLinkedSession(sessionId);
  const fromChat = t(scheduleTexts.fromChat);
  if (session === 'unknown') return fromChat;
  return (
    <span>
      {fromChat} ·{' '}
      {session === 'missing' || session.state === 'deleted' ? (
        <span className="sched-gone">{t(texts.sourceDeleted)}</span>
      ) : (
        <SessionTitle session={session} link />
      )}
    </span>
  );
}

export interface BoundSessionLinkProps {
  sessionId: string | undefined;
  /** Leads to the chat. */
  link?: boolean;
}

/** The chat in which a timer runs. */
export function BoundSessionLink({ sessionId, link = false }: BoundSessionLinkProps) {
  const t = useT();
  const session = useLinkedSession(sessionId);
  if (session === 'unknown') return '…';
  const isThere =
    session !== 'missing' && session.state !== 'deleted' && session.state !== 'archived';
  if (isThere) return <SessionTitle session={session} link={link} />;
  return <span className="sched-gone">{t(texts.unavailable)}</span>;
}

function SessionTitle({ session, link }: { session: Session; link: boolean }) {
  const title = useShownTitle(session);
  if (!link) return title;
  return <Link to={`/sessions/${encodeURIComponent(session.session_id)}`}>{title}</Link>;
}

/** `unknown` while nobody could be asked: a chat isn't gone because the line is down. */
function useLinkedSession(sessionId: string | undefined): Session | 'unknown' | 'missing' {
  const { session, error } = useAnySession(sessionId);
  const isMissing = !sessionId || isApiErrorCode(error, 'NOT_FOUND');
  return session ?? (isMissing ? 'missing' : 'unknown');
}
