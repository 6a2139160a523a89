import type {
  ConnectorGrant,
  GithubRepo,
  ListGithubReposResponse,
} from '@qd/contracts/connector.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';
import { ALL_OWNERS, reposOfScope, type RepoFilter } from './repos.ts';

const PAGE_SIZE = 30;

export interface RepoListState {
  readonly repos: readonly GithubRepo[];
  /** Of all repositories that the grant opens. */
  readonly owners: readonly string[];
  /** Where the next page begins, if there is one. */
  readonly cursor: string | undefined;
  /** How many the service finds, if it says so. */
  readonly total: number | undefined;
  /** The load that is under way. */
  readonly work: 'first' | 'refresh' | 'more' | null;
  /** Why the latest load failed. What was loaded before stays. */
  readonly error: unknown;
  /** The latest load was a refresh, and it went well. */
  readonly isRefreshed: boolean;
  /** There is no list yet: the service can't make one, and the grant names no repository. */
  readonly isSoon: boolean;
}

export interface RepoList extends Store<RepoListState> {
  /** Loads the first page. Like the others, it never rejects. */
  load: (filter: RepoFilter) => Promise<void>;
  /** The same, with what GitHub knows now. */
  refresh: () => Promise<void>;
  loadMore: () => Promise<void>;
  /** Drops the answers that are still to come. */
  stop: () => void;
}

/** The repositories that a grant opens, page by page. */
export function createRepoList(call: ApiClient['call'], grant: ConnectorGrant): RepoList {
  const store = createStore<RepoListState>({
    repos: [],
    owners: [],
    cursor: undefined,
    total: undefined,
    work: 'first',
    error: undefined,
    isRefreshed: false,
    isSoon: false,
  });
  /** Only the latest load counts: a page of an older filter must not join the rows of a newer one. */
  let latest = 0;
  let filter: RepoFilter = { owner: ALL_OWNERS, q: '' };

  async function run(work: 'first' | 'refresh' | 'more'): Promise<void> {
    const { owner, q } = filter;
    latest += 1;
    const ticket = latest;
    store.setState({ work, error: undefined, isRefreshed: false });
    const { cursor } = store.getState();
    const change = await call('connector.ListGithubRepos', {
      connector_ref: grant.connector_ref,
      ...(owner !== ALL_OWNERS && { owner }),
      ...(q && { q }),
      limit: PAGE_SIZE,
      ...(work === 'refresh' && { refresh: true }),
      ...(work === 'more' && { cursor }),
    }).then(
      (answer) =>
        work === 'more'
          ? addPage(store.getState(), answer)
          : { ...firstPage(answer), isRefreshed: work === 'refresh' },
      (error: unknown) => {
        if (work === 'more' || !isApiErrorCode(error, 'NOT_IMPLEMENTED')) return { error };
        const known = reposOfScope(grant);
        return { ...firstPage(known), isSoon: known.repos.length === 0 };
      },
    );
    if (ticket !== latest) return;
    store.setState({ ...change, work: null });
  }

  return {
    ...store,
    load(wanted) {
      filter = wanted;
      return run('first');
    },
    refresh: () => run('refresh'),
    loadMore: () => run('more'),
    stop: () => void (latest += 1),
  };
}

function firstPage(answer: ListGithubReposResponse): Partial<RepoListState> {
  const { repos = [], owners = [], next_cursor, total } = answer;
  return { repos, owners, cursor: next_cursor || undefined, total, isSoon: false };
}

function addPage(
  { repos: held, total: heldTotal }: RepoListState,
  { repos = [], next_cursor, total = heldTotal }: ListGithubReposResponse,
): Partial<RepoListState> {
  // A push between two pages moves a repository to another place, which may be on both.
  const known = new Set(held.map(({ full_name }) => full_name));
  const fresh = repos.filter(({ full_name }) => !known.has(full_name));
  return { repos: [...held, ...fresh], cursor: next_cursor || undefined, total };
}
