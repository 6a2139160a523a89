import type { Session } from '@qd/contracts/session.ts';
import { sessionStatusChip } from '@qd/core/domain/subagents/spawn.ts';
import { sortedByActivity } from '../../sessions/sessionOrder.ts';
import { isListedSession } from '../../sessions/sessionState.ts';
import { hasBackgroundSubagents } from '../../sessions/sessionStatus.ts';
import { isStandaloneSession } from './sessionGroups.ts';

export const MAX_TITLE_LENGTH = 80;

export function isValidTitle(text: string): boolean {
  const { length } = text.trim();
  return length >= 1 && length <= MAX_TITLE_LENGTH;
}

/** The chats that really belong to a project, wherever they show. */
export function projectSessions(sessions: readonly Session[], projectId: string): Session[] {
  return sessions.filter(
    (session) =>
      session.project_id === projectId && !isStandaloneSession(session) && isListedSession(session),
  );
}

const ATTENTION_STATES: readonly string[] = [
  'running',
  'starting',
  'queued',
  'waiting',
  'paused',
  'suspended',
];

/** A chat that an agent started stays in view below the agent's own as long as this holds. */
export function needsAttention(session: Session): boolean {
  return (
    ATTENTION_STATES.includes(session.state) ||
    sessionStatusChip(session)?.tone === 'bad' ||
    hasBackgroundSubagents(session)
  );
}

const MAX_RESULTS = 10;

/** The chats whose title or project has the words, the most likely one first. */
export function searchSessions(
  sessions: readonly Session[],
  projectNames: ReadonlyMap<string, string>,
  query: string,
  untitledText: string,
): Session[] {
  const words = query.trim().toLowerCase();
  const has = (text: string | undefined) => text?.toLowerCase().includes(words) ?? false;
  const found = sessions.filter(
    ({ state, title, project_id = '' }) =>
      state !== 'archived' &&
      state !== 'deleted' &&
      (has(title?.trim() ? title : untitledText) || has(projectNames.get(project_id))),
  );
  return sortedByActivity(found).slice(0, MAX_RESULTS);
}

const MAX_FOLDED = 200;
const MAX_KEY_LENGTH = 200;

/** What a stored value tells of the folded groups, the last folded one at the end. */
export function normalizeCollapsed(value: unknown): string[] {
  if (!Array.isArray(value)) return [];
  const isKey = (key: unknown) =>
    typeof key === 'string' && key !== '' && key.length <= MAX_KEY_LENGTH;
  return (value as string[]).filter(isKey).slice(-MAX_FOLDED);
}
