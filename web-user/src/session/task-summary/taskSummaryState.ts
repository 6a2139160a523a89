import { isRecord } from '@qd/core/json.ts';
import { createListeners } from '@qd/core/listeners.ts';
import { useSyncExternalStore } from 'react';
import {
  pageSessionStorage,
  readLocalStorage,
  writeLocalStorage,
} from '#app/platform/storage/localStorage.ts';

/** Whether the summary of one session's task shows. Kept for as long as the window is open. */
export interface TaskSummaryState {
  readonly visible: boolean;
  /** Only its head shows. */
  readonly collapsed: boolean;
  /** Hidden while the user drags the right panel over its place. */
  readonly autoClosedByDrag: boolean;
  /** It has shown, and never does so by itself again. */
  readonly autoShown: boolean;
  /** The user has seen that all subagents are done. */
  readonly seenDone: boolean;
}

const INITIAL: TaskSummaryState = {
  visible: false,
  collapsed: false,
  autoClosedByDrag: false,
  autoShown: false,
  seenDone: false,
};

/** A change that leaves everything as it is returns the same state. */
type Change = (state: TaskSummaryState) => TaskSummaryState;

/** The first subagents bring it up. */
export const autoShowTaskSummary =
  (subagents: number): Change =>
  (state) =>
    subagents === 0 || state.autoShown ? state : { ...state, autoShown: true, visible: true };

export const toggleTaskSummary: Change = (state) => ({
  ...state,
  visible: !state.visible,
  autoShown: true,
  autoClosedByDrag: false,
});

export const closeTaskSummary: Change = (state) =>
  state.visible ? toggleTaskSummary(state) : state;

export const toggleTaskSummaryCollapsed: Change = (state) => ({
  ...state,
  collapsed: !state.collapsed,
});

/** `width` is that of the right panel while its edge is dragged; nothing when it is let go. */
export const dragTaskSummary =
  (width: number | undefined, windowWidth: number): Change =>
  (state) => {
    if (width === undefined) {
      return state.autoClosedByDrag ? { ...state, visible: false, autoClosedByDrag: false } : state;
    }
    const autoClosedByDrag = width >= windowWidth / 3;
    return !state.visible || autoClosedByDrag === state.autoClosedByDrag
      ? state
      : { ...state, autoClosedByDrag };
  };

export const noteTaskSummaryDone =
  (isAllDone: boolean, isShown: boolean): Change =>
  (state) => {
    const seenDone = isAllDone && (isShown || state.seenDone);
    return seenDone === state.seenDone ? state : { ...state, seenDone };
  };

/** `isCovered` while the right panel takes the whole page. */
export function isTaskSummaryShown(
  { visible, autoClosedByDrag }: TaskSummaryState,
  isCovered: boolean,
): boolean {
  return visible && !autoClosedByDrag && !isCovered;
}

/** What the button tells of subagents whose summary is out of sight. */
export function taskSummaryBadge(
  { seenDone }: TaskSummaryState,
  { isShown, running, total }: { isShown: boolean; running: number; total: number },
): 'run' | 'ok' | undefined {
  if (isShown) return undefined;
  if (running > 0) return 'run';
  return total > 0 && !seenDone ? 'ok' : undefined;
}

/** The summaries of all sessions. */
export function createTaskSummaries(storage?: Pick<Storage, 'getItem' | 'setItem'>) {
  const states = new Map<string, TaskSummaryState>();
  const changes = createListeners<void>();
  const keyOf = (sessionId: string) => `qd.summary.${sessionId}`;

  function get(sessionId: string): TaskSummaryState {
    const state = states.get(sessionId) ?? readState(readLocalStorage(storage, keyOf(sessionId)));
    states.set(sessionId, state);
    return state;
  }

  return {
    get,
    change(sessionId: string, change: Change): void {
      const state = get(sessionId);
      const next = change(state);
      if (next === state) return;
      states.set(sessionId, next);
      writeLocalStorage(storage, keyOf(sessionId), JSON.stringify(next));
      changes.emit();
    },
    subscribe: changes.add,
  };
}

export const taskSummaries = createTaskSummaries(pageSessionStorage());

export function useTaskSummaryState(sessionId: string): TaskSummaryState {
  return useSyncExternalStore(taskSummaries.subscribe, () => taskSummaries.get(sessionId));
}

function readState(text: string | undefined): TaskSummaryState {
  let stored: unknown;
  try {
    stored = JSON.parse(text ?? '');
  } catch {
    // Never stored, or damaged.
  }
  if (!isRecord(stored)) return INITIAL;
  const { visible, collapsed, autoShown, seenDone } = stored;
  return {
    visible: visible === true,
    collapsed: collapsed === true,
    autoClosedByDrag: false,
    autoShown: autoShown === true,
    seenDone: seenDone === true,
  };
}
