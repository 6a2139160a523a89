import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { isRecord } from '@qd/core/json.ts';
import { onePer } from '@qd/core/onePer.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';
import { useEffect, useSyncExternalStore } from 'react';
import { applyLocalExecEvent, parseLocalExecStatus, type LocalExecView } from './execViews.ts';

/** Unset until the program has answered, null when it couldn't. */
export type LocalExecViews = readonly LocalExecView[] | null | undefined;

/** The links of this computer's program, for all who watch them. */
export interface ExecLinks extends Pick<Store<{ views: LocalExecViews }>, 'getState'> {
  subscribe: (listener: () => void) => () => void;
  /** Asks the program again. Settles when the answer is there. */
  reload: () => Promise<void>;
}

/** A busy link reports hundreds of requests a second. They are shown together, a frame at a time. */
const REQUESTS_EVERY_MS = 16;

export const execLinksOf = onePer(createExecLinks);

function createExecLinks(helper: HelperPort): ExecLinks {
  const store = createStore<{ views: LocalExecViews }>({ views: undefined });
  let watchers = 0;
  let stopListening = () => {};
  let waiting: unknown[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let asked = 0;

  function listen(): () => void {
    const stop = helper.onEvent(({ type, data }) => {
      if (type !== 'local_exec.event') return;
      waiting.push(data);
      if (isRecord(data) && data.kind === 'state') applyWaiting();
      else timer ??= setTimeout(applyWaiting, REQUESTS_EVERY_MS);
    });
    return () => {
      stop();
      // Nobody hears what happens from now on.
      asked += 1;
      forgetWaiting();
      store.setState({ views: undefined });
    };
  }

  function applyWaiting(): void {
    const events = forgetWaiting();
    store.setState(({ views }) => ({
      // The first answer, which is on its way, knows of them.
      views: views === undefined ? undefined : events.reduce(applyLocalExecEvent, views ?? []),
    }));
  }

  function forgetWaiting(): readonly unknown[] {
    clearTimeout(timer);
    timer = undefined;
    const events = waiting;
    waiting = [];
    return events;
  }

  return {
    getState: store.getState,
    subscribe(listener) {
      if (watchers === 0) stopListening = listen();
      watchers += 1;
      const unsubscribe = store.subscribe(listener);
      return () => {
        unsubscribe();
        watchers -= 1;
        if (watchers === 0) stopListening();
      };
    },
    async reload() {
      asked += 1;
      const ticket = asked;
      let views: LocalExecViews;
      try {
        views = parseLocalExecStatus(await helper.request('local_exec.status'));
      } catch {
        views = null;
      }
      if (ticket !== asked) return;
      forgetWaiting();
      store.setState({ views });
    },
  };
}

/** What the view reads of the links, drawn again only when that changes. */
export function useExecLinks<Value>(
  helper: HelperPort,
  select: (views: LocalExecViews) => Value,
): Value {
  const links = execLinksOf(helper);
  const value = useSyncExternalStore(links.subscribe, () => select(links.getState().views));
  useEffect(() => void links.reload(), [links]);
  return value;
}

/** Null when the session has no link here. */
export function viewOfSession(
  views: LocalExecViews,
  sessionId: string,
): LocalExecView | null | undefined {
  return views && (views.find((view) => view.sessionId === sessionId) ?? null);
}
