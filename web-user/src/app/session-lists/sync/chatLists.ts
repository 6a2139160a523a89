import type { Session } from '@qd/contracts/session.ts';
import { createStore } from '@qd/core/stores/store.ts';
import {
  groupSessions,
  type ShellSessionsReader,
  type ShellSessionsState,
} from '../../shell/sessionLists.ts';

export interface ChatLists extends ShellSessionsReader {
  /** Takes in the chats that are listed now. */
  update: (sessions: readonly Session[]) => void;
}

/**
 * The chats by project. They change with all news of any chat, and mostly no page shows them: then they
 * are put together only when somebody asks.
 */
export function createChatLists(): ChatLists {
  const store = createStore<ShellSessionsState>({ lists: {} });
  let readers = 0;
  let waiting: readonly Session[] | undefined;

  function catchUp(): void {
    const sessions = waiting;
    if (!sessions) return;
    waiting = undefined;
    store.setState(({ lists }) => ({ lists: groupSessions(lists, sessions) }));
  }

  return {
    update(sessions) {
      waiting = sessions;
      if (readers > 0) catchUp();
    },
    getState() {
      catchUp();
      return store.getState();
    },
    subscribe(listener) {
      catchUp();
      readers += 1;
      const stop = store.subscribe(listener);
      return () => {
        stop();
        readers -= 1;
      };
    },
  };
}
