import type { Session } from '@qd/contracts/session.ts';
import { ServiceError } from './operation.ts';

export interface SessionFilter {
  workspace_id?: string;
  project_id?: string;
  /** Of every project, and of the chats outside any, only the newest few. */
  per_project_limit?: number;
  pinned?: boolean;
  standalone?: boolean;
  state?: string;
  updated_after?: string;
  include_archived?: boolean;
  /** Part of the title. */
  q?: string;
  cursor?: string;
  limit?: number;
}

export interface SessionPage {
  sessions: Session[];
  page: { next_cursor?: string };
}

const DEFAULT_LIMIT = 50;
const MAX_LIMIT = 200;

/** The sessions that were changed last, newest first. */
export function listSessions(all: readonly Session[], filter: SessionFilter): SessionPage {
  const { per_project_limit, cursor, limit = DEFAULT_LIMIT } = filter;
  const matching = all.filter((session) => matches(session, filter)).toSorted(byNewest);
  if (per_project_limit !== undefined) {
    const groups = Map.groupBy(matching, ({ project_id = '' }) => project_id);
    const newest = [...groups.values()].flatMap((group) => group.slice(0, per_project_limit));
    return { sessions: newest.toSorted(byNewest), page: {} };
  }

  // Sessions move to the top while pages are read, so a page goes on after a session, not a count.
  const last = cursor === undefined ? undefined : readCursor(cursor);
  const rest = last ? matching.filter((session) => byNewest(session, last) > 0) : matching;
  const sessions = rest.slice(0, Math.min(Math.max(limit, 1), MAX_LIMIT));
  const hasMore = sessions.length < rest.length;
  return { sessions, page: hasMore ? { next_cursor: cursorOf(sessions.at(-1)!) } : {} };
}

function matches(session: Session, filter: SessionFilter): boolean {
  const { workspace_id, project_id, pinned, standalone, state, updated_after, q } = filter;
  return (
    isShown(session, filter) &&
    (workspace_id === undefined || session.workspace_id === workspace_id) &&
    (project_id === undefined || session.project_id === project_id) &&
    (pinned === undefined || (session.pinned ?? false) === pinned) &&
    (standalone === undefined || (session.standalone ?? false) === standalone) &&
    (state === undefined || session.state === state) &&
    (updated_after === undefined || Date.parse(updatedAt(session)) > Date.parse(updated_after)) &&
    (q === undefined || (session.title ?? '').toLowerCase().includes(q.toLowerCase()))
  );
}

/** Deleted sessions show only in what has changed, so that clients which were away drop theirs. */
function isShown(session: Session, { state, updated_after, include_archived }: SessionFilter) {
  if (session.state === 'deleted') return updated_after !== undefined && include_archived === true;
  return session.state !== 'archived' || include_archived === true || state === 'archived';
}

type Place = Pick<Session, 'session_id' | 'updated_at'>;

function byNewest(a: Place, b: Place): number {
  return updatedAt(b).localeCompare(updatedAt(a)) || a.session_id.localeCompare(b.session_id);
}

function updatedAt({ updated_at = '' }: Place): string {
  return updated_at;
}

function cursorOf({ session_id, updated_at }: Session): string {
  return Buffer.from(JSON.stringify({ session_id, updated_at })).toString('base64url');
}

function readCursor(cursor: string): Place {
  try {
    return JSON.parse(Buffer.from(cursor, 'base64url').toString()) as Place;
  } catch {
    throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'cursor' });
  }
}
