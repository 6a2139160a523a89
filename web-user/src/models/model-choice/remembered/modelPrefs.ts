/*
 * Keeps recent models and the new-task choice in memory and mirrors them to the platform storage.
 * Reading is asynchronous, so choices may come first: they show at once, start the read, and are
 * merged and saved when it ends.
 */
import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import { createStore } from '@qd/core/stores/store.ts';
import type { NewTaskChoice } from '../choice.ts';
import {
  DEFAULT_NEW_TASK_CHOICE,
  NEW_TASK_KEY,
  parseNewTaskChoice,
  storedNewTaskChoice,
} from './newTaskChoice.ts';
import { parseRecentModels, pushRecent } from './recentModels.ts';

const RECENT_KEY = 'qd.recentModels';

export interface ModelPrefs {
  /** Names of models, the latest first. */
  readonly recent: readonly string[];
  /**
   * Never holds a source, as `parseNewTaskChoice` drops it.
   */
  readonly newTask: NewTaskChoice;
}

/**
 * The models that the user took lately. What is chosen before the stored ones are known goes on top
 * of them.
 */
export interface ModelPrefsStore {
  /** Reads what is stored, once. */
  hydrate: () => Promise<void>;
  get: () => ModelPrefs;
  /** Returns the removal of the listener. */
  subscribe: (listener: () => void) => () => void;
  recordRecent: (model: string) => void;
  saveNewTask: (choice: NewTaskChoice) => void;
}

export function createModelPrefsStore(storage: PlatformStorage): ModelPrefsStore {
  const store = createStore<ModelPrefs>({ recent: [], newTask: DEFAULT_NEW_TASK_CHOICE });
  const { getState, setState } = store;
  let hydration: Promise<void> | undefined;
  let isHydrated = false;
  // Chosen before what is stored was known.
  let hasNewRecent = false;
  let hasNewTask = false;

  // A failed read counts as nothing stored, so hydration still completes.
  const load = (key: string) => storage.get('prefs', key).catch(() => undefined);

  function save(key: string, value: unknown): void {
    storage.set('prefs', key, value).catch(() => {
      // The next choice saves all of it again.
    });
  }
  const saveRecent = () => save(RECENT_KEY, getState().recent);
  const saveTask = () => save(NEW_TASK_KEY, storedNewTaskChoice(getState().newTask));

  async function readStored(): Promise<void> {
    const [recent, newTask] = await Promise.all([load(RECENT_KEY), load(NEW_TASK_KEY)]);
    isHydrated = true;
    // Replays early picks from oldest to latest: `[c, b]` over stored `[a]` gives `[c, b, a]`.
    setState((state) => ({
      recent: state.recent.toReversed().reduce(pushRecent, parseRecentModels(recent)),
      newTask: hasNewTask ? state.newTask : parseNewTaskChoice(newTask),
    }));
    // Early choices weren't written when made, as that would have overwritten the stored list
    // before it was read.
    if (hasNewRecent) saveRecent();
    if (hasNewTask) saveTask();
  }
  // Callers share one promise, so storage is read once.
  const hydrate = () => (hydration ??= readStored());

  return {
    hydrate,
    get: getState,
    subscribe: store.subscribe,
    recordRecent(model) {
      const { recent } = getState();
      if (!model || recent[0] === model) return;
      hasNewRecent = true;
      setState({ recent: pushRecent(recent, model) });
      if (isHydrated) saveRecent();
      else void hydrate();
    },
    saveNewTask(choice) {
      const newTask = parseNewTaskChoice(storedNewTaskChoice(choice));
      // Before hydration an equal choice still counts: it may match only the initial default,
      // while another one is stored.
      if (isHydrated && isSameChoice(newTask, getState().newTask)) return;
      hasNewTask = true;
      setState({ newTask });
      if (isHydrated) saveTask();
      else void hydrate();
    },
  };
}

/**
 * Compares all that is stored of a choice.
 */
function isSameChoice(a: NewTaskChoice, b: NewTaskChoice): boolean {
  return a.harness === b.harness && a.model === b.model && a.effort === b.effort;
}
