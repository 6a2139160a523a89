import type { Session } from '@qd/contracts/session.ts';
import { ZhEnError } from '@qd/core/api/errors.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import { formatPair } from '@qd/core/text.ts';
import type { AppServices } from '../appServices.ts';
import {
  isValidTitle,
  MAX_TITLE_LENGTH,
  sidebarTexts,
  type SidebarSync,
} from '../session-lists/index.ts';
import { activeRunStates } from '../sessions/sessionState.ts';

export interface SessionActionsOptions {
  api: Pick<AppServices['api'], 'call'>;
  stores: Pick<AppStores, 'sessions'>;
  sync: Pick<SidebarSync, 'markRead' | 'markUnread' | 'removeSession'>;
}

/** Changes of a chat. Those that show at once are taken back when the service refuses; all then reject. */
export interface SessionActions {
  pin: (sessionId: string, on: boolean) => Promise<void>;
  rename: (sessionId: string, title: string) => Promise<void>;
  /** Out of the archive. The chat stays there until the service has agreed. */
  restore: (sessionId: string) => Promise<void>;
  /** For good. The chat stays until the service has agreed. */
  remove: (sessionId: string) => Promise<void>;
  setUnread: (sessionId: string, unread: boolean) => void;
}

export function createSessionActions(options: SessionActionsOptions): SessionActions {
  const { api, stores, sync } = options;

  return {
    pin: (session_id, pinned) =>
      changeEarly(options, session_id, { pinned }, () =>
        api.call(pinned ? 'session.Pin' : 'session.Unpin', { session_id }),
      ),

    rename: (session_id, text) => renameSession(options, session_id, text),

    async restore(session_id) {
      await api.call('session.Restore', { session_id });
      stores.sessions.wish([[session_id, { state: 'idle' }]])(() => true);
    },

    async remove(session_id) {
      const held = stores.sessions.getState().byId.get(session_id);
      if (held && activeRunStates.includes(held.state)) {
        throw new ZhEnError(sidebarTexts.deleteRunning);
      }
      await changeEarly(options, session_id, {}, () => api.call('session.Delete', { session_id }));
      sync.removeSession(session_id);
    },

    setUnread(id, unread) {
      if (unread) sync.markUnread(id);
      else sync.markRead(id);
    },
  };
}

/** For pages that do nothing else of these. */
export async function renameSession(
  app: Pick<SessionActionsOptions, 'api' | 'stores'>,
  session_id: string,
  text: string,
): Promise<void> {
  const title = text.trim();
  if (!isValidTitle(title)) {
    throw new ZhEnError(formatPair(sidebarTexts.titleLength, { max: MAX_TITLE_LENGTH }));
  }
  await changeEarly(app, session_id, { title }, () =>
    app.api.call('session.Rename', { session_id, title }),
  );
}

/** Shows a change until the service has answered. Only the service knows what has become of one that fails. */
async function changeEarly(
  app: Pick<SessionActionsOptions, 'api' | 'stores'>,
  sessionId: string,
  change: Partial<Session>,
  send: () => Promise<unknown>,
): Promise<void> {
  const answer = app.stores.sessions.wish([[sessionId, change]]);
  try {
    await send();
  } catch (error) {
    answer(() => false);
    throw error;
  }
  answer(() => true);
}
