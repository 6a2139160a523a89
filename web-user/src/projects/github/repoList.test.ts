import type { ListGithubReposResponse } from '@qd/contracts/connector.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { expect, it, vi } from 'vitest';
import { githubGrantState } from './githubGrants.ts';
import { createRepoList } from './repoList.ts';
import { filterRepos, repoAccessUrl } from './repos.ts';

const GRANT = { connector_ref: 'c1', type: 'github', status: 'active' } as const;
const repo = (full_name: string) => {
  const [owner = '', name = ''] = full_name.split('/');
  return { full_name, owner, name };
};

/** A list over a service whose answers the test gives one by one, in any order. */
function start(scope?: string[]) {
  const asked: {
    params: object;
    answer: PromiseWithResolvers<Partial<ListGithubReposResponse>>;
  }[] = [];
  const call = vi.fn((_operation: string, params: object) => {
    asked.push({ params, answer: Promise.withResolvers() });
    return asked.at(-1)!.answer.promise;
  });
  const list = createRepoList(call as ApiClient['call'], { ...GRANT, scope });
  const names = () => list.getState().repos.map(({ full_name }) => full_name);
  return { list, asked, names };
}

it('shows the answer to the latest filter, whichever comes last', async () => {
  const { list, asked, names } = start();
  const loads = [list.load({ owner: 'all', q: '' }), list.load({ owner: 'tea', q: 'shop' })];
  asked[1]!.answer.resolve({ repos: [repo('tea/shop')], next_cursor: '30', total: 31 });
  await loads[1];
  asked[0]!.answer.resolve({ repos: [repo('old/one')] });
  await loads[0];
  expect(names()).toEqual(['tea/shop']);
  expect(asked[1]!.params).toEqual({ connector_ref: 'c1', owner: 'tea', q: 'shop', limit: 30 });

  // The next page of this filter comes after the user has gone on to another one.
  const more = list.loadMore();
  const next = list.load({ owner: 'all', q: '' });
  asked[3]!.answer.resolve({ repos: [repo('new/one')] });
  await next;
  asked[2]!.answer.resolve({ repos: [repo('tea/shop-2')] });
  await more;
  expect(names()).toEqual(['new/one']);
  expect(asked[2]!.params).toMatchObject({ owner: 'tea', q: 'shop', cursor: '30' });
});

it('adds pages, and keeps what it has when one fails', async () => {
  const { list, asked, names } = start();
  const first = list.load({ owner: 'all', q: '' });
  asked[0]!.answer.resolve({ repos: [repo('a/1'), repo('a/2')], next_cursor: '2', total: 4 });
  await first;
  const failing = list.loadMore();
  asked[1]!.answer.reject(new Error('Down'));
  await failing;
  expect(list.getState()).toMatchObject({ cursor: '2', error: new Error('Down'), work: null });

  const second = list.loadMore();
  // One repository has moved on to this page meanwhile.
  asked[2]!.answer.resolve({ repos: [repo('a/2'), repo('a/3')] });
  await second;
  expect(names()).toEqual(['a/1', 'a/2', 'a/3']);
  expect(list.getState()).toMatchObject({ cursor: undefined, total: 4, error: undefined });
});

it('says that the list is refreshed only when it is', async () => {
  const { list, asked } = start();
  const failing = list.refresh();
  asked[0]!.answer.reject(new Error('Down'));
  await failing;
  expect(list.getState().isRefreshed).toBe(false);

  const refresh = list.refresh();
  asked[1]!.answer.resolve({ repos: [] });
  await refresh;
  expect(list.getState()).toMatchObject({ isRefreshed: true, error: undefined });
  expect(asked[1]!.params).toMatchObject({ refresh: true });
});

it.each([
  { scope: ['tea/shop', 'tea/menu'], owners: ['tea'], isSoon: false },
  { scope: undefined, owners: [], isSoon: true },
])('takes $scope from the grant where the service has no list', async (known) => {
  const { list, asked, names } = start(known.scope);
  const load = list.load({ owner: 'all', q: '' });
  asked[0]!.answer.reject(new ApiError('NOT_IMPLEMENTED', '', 501));
  await load;
  expect(names()).toEqual(known.scope ?? []);
  expect(list.getState()).toMatchObject({ owners: known.owners, isSoon: known.isSoon });
});

it('finds the grant that works, behind one that has to be renewed', () => {
  const old = { ...GRANT, connector_ref: 'c0', status: 'needs_reauth' };
  const other = { ...GRANT, type: 'notion' };
  expect([[other, old, GRANT], [old], [other]].map(githubGrantState)).toEqual([
    { state: 'ready', grant: GRANT },
    { state: 'reauth', grant: old },
    { state: 'none' },
  ]);
});

it('filters by owner and name, whatever the case, and by the full name where there is no owner', () => {
  const repos = [repo('Tea/Shop'), { ...repo('tea/api'), owner: '' }, repo('lin/shop')];
  const find = (owner: string, q: string) =>
    filterRepos(repos, { owner, q }).map(({ full_name }) => full_name);
  expect([find('tea', ''), find('all', ' SHOP '), find('tea', 'shop')]).toEqual([
    ['Tea/Shop', 'tea/api'],
    ['Tea/Shop', 'lin/shop'],
    ['Tea/Shop'],
  ]);
});

it('leads to the access of the chosen owner, else to the first, else to all on GitHub', () => {
  const installations = [
    { account_login: 'lin', manage_url: 'https://github.com/lin' },
    { account_login: 'tea', manage_url: 'https://github.com/tea' },
  ];
  const urls = ['tea', 'all'].map((owner) => repoAccessUrl({ ...GRANT, installations }, owner));
  expect([...urls, repoAccessUrl(GRANT, 'all')]).toEqual([
    'https://github.com/tea',
    'https://github.com/lin',
    'https://github.com/settings/installations',
  ]);
});
