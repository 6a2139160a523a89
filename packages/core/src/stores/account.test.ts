/*
 * Tests the account store through its setters and the state they leave. The first two tests start
 * from `loadedStore`, and check that repeated values stay silent and how far each way of
 * forgetting reaches. The last follows model names through two lists and an invalidation.
 */
import { expect, it, vi } from 'vitest';
import { createAccountStore, selectCatalogModels } from './account.ts';

const choices = { groups: null, fetchedAt: 1 };
const models = { models: [], fetchedAt: 1 };

function loadedStore() {
  const store = createAccountStore();
  store.setAccount({ status: 'signedIn', userId: 'u1' });
  store.setModelConfig({ active_source: 'byok' });
  store.setBalance(null);
  store.setModelChoices('codex', choices);
  store.setModelChoices('pi', choices);
  store.setCatalogModels('codex:gateway_issued', models);
  return store;
}

it('tells nobody that the same user is still signed in', () => {
  const store = loadedStore();
  const listener = vi.fn();
  store.subscribe(listener);
  store.setAccount({ status: 'signedIn', userId: 'u1' });
  store.setModelChoices('codex', choices);
  store.setBalance(null);
  expect(listener).not.toHaveBeenCalled();

  // `setAccount` writes both fields, so leaving out `userId` overwrites the old id with undefined.
  store.setAccount({ status: 'signedOut' });
  expect(store.getState().userId).toBeUndefined();
});

it('forgets as much as went out of date', () => {
  const store = loadedStore();
  store.invalidate({ harness: 'codex' });
  expect(store.getState()).toMatchObject({ choicesByHarness: { pi: choices }, revision: 1 });
  expect(store.getState().choicesByHarness).not.toHaveProperty('codex');
  // Invalidating one agent keeps the catalog lists, down to the identical object.
  expect(selectCatalogModels('codex', 'gateway_issued')(store.getState())).toBe(models);

  store.applyModelConfig({ active_source: 'subscription' });
  expect(store.getState()).toMatchObject({
    modelConfig: { active_source: 'subscription' },
    choicesByHarness: {},
    catalogModels: { 'codex:gateway_issued': models },
    revision: 2,
  });

  store.resetAccountData();
  // `toEqual` ignores keys that hold undefined, so the cleared config and balance needn't be
  // listed. The revision goes on from 2 to 3.
  expect(store.getState()).toEqual({
    status: 'signedIn',
    userId: 'u1',
    choicesByHarness: {},
    catalogModels: {},
    modelNames: {},
    revision: 3,
  });
});

it('knows what models are called while their lists are asked again', () => {
  const store = createAccountStore();
  const named = { name: 'm-1', display_name: 'One' };
  store.setCatalogModels('codex:gateway_issued', { models: [named] as never, fetchedAt: 1 });
  // Without display names, `m-1` keeps the name One it already has, while `m-2` is new and falls
  // back to its id.
  const ids = [{ name: 'm-1' }, { name: 'm-2' }];
  store.setModelChoices('pi', { groups: [{ models: ids }] as never, fetchedAt: 1 });
  store.invalidate();
  expect(store.getState().modelNames).toEqual({ 'm-1': 'One', 'm-2': 'm-2' });
});
