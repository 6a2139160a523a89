import type { Session, SessionState } from '@qd/contracts/session.ts';
import { translate } from '#kit/text/language.ts';
import { uiErrorText } from '../services/errorText.ts';
import { sidebarTexts } from '../session-lists/index.ts';
import type { ActionContext } from './actionContext.ts';
import { offerUndo } from './undoNotices.ts';
import { wasMade } from './wasMade.ts';

/** A browser carries no more. To begin a thousand at once would hold up the page. */
const REQUESTS_AT_ONCE = 6;

type ArchiveContext = Pick<ActionContext, 'api' | 'stores' | 'sync' | 'toast'>;

/** Archives chats, and offers the way back. Resolves to the ids of those that the service archived. */
export async function archiveSessions(
  context: ArchiveContext,
  sessionIds: readonly string[],
): Promise<string[]> {
  const { stores, toast } = context;
  const { byId } = stores.sessions.getState();
  const before = sessionIds.flatMap((id) => {
    const session = byId.get(id);
    return session && session.state !== 'archived' && session.state !== 'deleted' ? session : [];
  });
  const ids = before.map(({ session_id }) => session_id);

  const errors = await changeStates(
    context,
    'session.Archive',
    ids.map((id) => [id, 'archived']),
  );
  const [firstError] = errors.values();
  if (errors.size > 0) {
    toast(translate(sidebarTexts.failed, { error: uiErrorText(firstError) }), { error: true });
  }

  const archived = before.filter(({ session_id }) => !errors.has(session_id));
  archiveWithUndo(context, archived);
  return archived.map(({ session_id }) => session_id);
}

/** Says that chats were archived, and offers the way back. Give them as they were before. */
export function archiveWithUndo(context: ArchiveContext, sessions: readonly Session[]): void {
  const [first] = sessions;
  if (!first) return;
  const title = first.title?.trim() || translate(sidebarTexts.untitled);
  const msg =
    sessions.length > 1
      ? translate(sidebarTexts.archivedN, { n: sessions.length })
      : translate(sidebarTexts.archivedOne, { title });
  offerUndo(context, { msg, undo: () => restoreSessions(context, sessions) });
}

async function restoreSessions(
  context: ArchiveContext,
  sessions: readonly Session[],
): Promise<boolean> {
  const { byId } = context.stores.sessions.getState();
  const archived = sessions.filter(({ session_id: id }) => byId.get(id)?.state === 'archived');
  const errors = await changeStates(
    context,
    'session.Restore',
    archived.map(({ session_id, state }) => [session_id, state]),
  );
  return errors.size === 0;
}

/** All together, and shown at once. Resolves to the failures, by session. */
async function changeStates(
  app: Pick<ArchiveContext, 'api' | 'stores'>,
  operation: 'session.Archive' | 'session.Restore',
  states: readonly (readonly [sessionId: string, state: SessionState])[],
): Promise<Map<string, unknown>> {
  const errors = new Map<string, unknown>();
  const isChanged = ({ state }: Session) =>
    (state === 'archived') === (operation === 'session.Archive');
  const answer = app.stores.sessions.wish(states.map(([id, state]) => [id, { state }]));
  const waiting = states.values();
  async function askForEach(): Promise<void> {
    for (const [session_id] of waiting) {
      try {
        await app.api.call(operation, { session_id });
      } catch (error) {
        if (!(await wasMade(app, session_id, error, isChanged))) errors.set(session_id, error);
      }
    }
  }
  await Promise.all(Array.from({ length: REQUESTS_AT_ONCE }, askForEach));
  answer((id) => !errors.has(id));
  return errors;
}
