import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { Session, SessionState } from '@qd/contracts/session.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';
import type { Scheduler } from '@qd/core/runtime.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';
import { createAskAgain } from '#app/services/askAgain.ts';
import { compareSessions } from '#app/sessions/index.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { ALL_PROJECTS, type ActivityFilters } from './activityFilters.ts';

/** How many sessions of each state are asked for at once. */
const ACTIVITY_PAGE_SIZE = 30;

const HOUR_MS = 60 * 60 * 1000;

export interface ActivityListState {
  /** The latest activity first. */
  readonly sessions: readonly Session[];
  /** Where the next page of each state begins, if there is one. The empty key stands for all states. */
  readonly cursors: ReadonlyMap<string, string>;
  readonly isLoading: boolean;
  /** The sessions were found for other filters. Those for the latest are on their way. */
  readonly isOld: boolean;
  /** Why the latest load failed. What was loaded for the same filters stays. */
  readonly error: unknown;
}

export interface ActivityList extends Store<ActivityListState> {
  /** Loads the next page or, when asked anew, what is new on the first one. Never rejects. */
  loadActivityPage: (filters: ActivityFilters, isAnew: boolean) => Promise<void>;
  /** Drops the answers that are still to come. */
  stop: () => void;
}

/** The tasks that the service finds for the filters, page by page. */
export function createActivityList(
  call: ApiClient['call'],
  timers: Pick<Scheduler, 'setTimeout' | 'clearTimeout'> = sharedScheduler(),
): ActivityList {
  const store = createStore<ActivityListState>({
    sessions: [],
    cursors: new Map(),
    isLoading: true,
    isOld: false,
    error: undefined,
  });
  /** Only the latest load counts. */
  let latest = 0;
  /** What the sessions were found for. Their cursors are good for nothing else. */
  let found: ActivityFilters | undefined;
  let failed: Parameters<typeof loadActivityPage> | undefined;
  const again = createAskAgain(timers, () => failed && void loadActivityPage(...failed));

  async function loadActivityPage(filters: ActivityFilters, isAnew: boolean): Promise<void> {
    const isOther = !deepEqual(filters, found);
    const isFirst = isAnew || isOther;
    latest += 1;
    const load = latest;
    store.setState({ isLoading: true, isOld: isOther });
    const { cursors } = store.getState();
    const states: readonly AskedState[] = filters.states.length > 0 ? filters.states : [''];
    const wanted = isFirst ? states : states.filter((state) => cursors.has(state));
    const ask = askFor(call, filters);
    try {
      const pages = await Promise.all(
        wanted.map((state) => ask(state, isFirst ? undefined : cursors.get(state))),
      );
      if (load !== latest) return;
      found = filters;
      again.done();
      store.setState(({ sessions }) => ({
        sessions: mergePages(isOther ? [] : sessions, pages),
        // With those of a first page, the next ones would be loaded again.
        cursors:
          isFirst && !isOther
            ? cursors
            : new Map(pages.flatMap(({ state, next }) => (next ? [[state, next]] : []))),
        isLoading: false,
        isOld: false,
        error: undefined,
      }));
    } catch (error) {
      if (load !== latest) return;
      // The service no longer knows the place where the next page began.
      const isStale = !isFirst && error instanceof ApiError && error.code === 'INVALID_ARGUMENT';
      if (isStale) {
        found = undefined;
        await loadActivityPage(filters, true);
        return;
      }
      store.setState({
        ...(isOther && {
          sessions: [],
          cursors: new Map(),
        }),
        isLoading: false,
        isOld: false,
        error,
      });
      if (isOther) found = undefined;
      failed = [filters, isAnew];
      again.failed(error);
    }
  }

  function stop(): void {
    latest += 1;
    again.done();
  }

  return { ...store, loadActivityPage, stop };
}

/** Empty for all states. */
type AskedState = SessionState | '';

interface ActivityPart {
  state: AskedState;
  sessions: readonly Session[];
  next: string | undefined;
}

function askFor(call: ApiClient['call'], { hours, project, query }: ActivityFilters) {
  const since = Number.isFinite(hours) && new Date(serviceNow() - hours * HOUR_MS).toISOString();
  const filter = {
    ...(project !== ALL_PROJECTS && { project_id: project }),
    ...(since && { updated_after: since }),
    ...(query && { q: query }),
  };
  return async (state: AskedState, cursor: string | undefined): Promise<ActivityPart> => {
    const { sessions = [], page } = await call('session.ListRecentSessions', {
      ...filter,
      ...(state && { state }),
      page: { limit: ACTIVITY_PAGE_SIZE, ...(cursor && { cursor }) },
    });
    return { state, sessions, next: page?.next_cursor };
  };
}

function mergePages(held: readonly Session[], pages: readonly ActivityPart[]): Session[] {
  const all = [...held, ...pages.flatMap(({ sessions }) => sessions)];
  const byId = new Map(all.map((session) => [session.session_id, session]));
  return [...byId.values()].toSorted(compareSessions);
}
