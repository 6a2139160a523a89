/*
 * Drives the account data service with a fake `call`, a real account store and a clock that is
 * moved by hand. Loads that a test starts land in `requests` in the order they were sent, and the
 * test settles them by index through `answer`, so that late, crossed and failed answers can be
 * played out. An index can be answered only after its load was started. The checks look at what
 * callers got, what the store holds and how many requests went out.
 */
import type { ModelChoices, ModelConfig } from '@qd/contracts/models.ts';
import { NetworkError, toApiError } from '@qd/core/api/errors.ts';
import { createAccountStore } from '@qd/core/stores/account.ts';
import { expect, it, onTestFinished, vi } from 'vitest';
import type { Services } from '../services/services.ts';
import { createAccountDataService } from './accountData.ts';

/** A service whose answers the test gives one by one, in any order. */
function openAccount() {
  const requests: { operation: string; params: unknown; answer: PromiseWithResolvers<unknown> }[] =
    [];
  const call = vi.fn((operation: string, params: unknown) => {
    const answer = Promise.withResolvers<unknown>();
    requests.push({ operation, params, answer });
    return answer.promise;
  });
  const clock = { now: 1_000_000 };
  const store = createAccountStore();
  // Signed in before the service subscribes to the store, so this change of status can't make it
  // forget anything.
  store.setAccount({ status: 'signedIn', userId: 'u1' });
  const data = createAccountDataService({
    call: call as unknown as Services['call'],
    now: () => clock.now,
    store,
  });
  return { data, store, clock, requests, answer: (index: number) => requests[index]!.answer };
}

const choicesWith = (name: string): ModelChoices => ({
  groups: [{ source: 'gateway_issued', models: [{ name, status: 'available' }] }],
});
/**
 * Gives undefined, not an empty list, where the groups are null.
 */
const namesOf = ({ groups }: { groups: ModelChoices['groups'] | readonly object[] | null }) =>
  (groups as ModelChoices['groups'])?.flatMap(({ models = [] }) => models.map(({ name }) => name));

it('has all asked for anew once that may help, after something got lost', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { data, store, answer } = openAccount();
  const manifests = data.ensureManifests();
  const choices = data.ensureChoices('codex');
  const { revision } = store.getState();
  answer(0).reject(new NetworkError());
  expect(await manifests).toBeNull();
  answer(1).resolve(choicesWith('a'));
  await choices;
  // The answer for the choices doesn't call off the retry, because the manifests still count as
  // missing. The revision moves only when the wait is over and everything is invalidated.
  expect(store.getState().revision).toBe(revision);
  await vi.advanceTimersByTimeAsync(1000);
  expect(store.getState().revision).toBe(revision + 1);
});

it('asks once for callers at the same time, and again after five seconds', async () => {
  const { data, clock, requests, answer } = openAccount();
  const both = Promise.all([data.ensureChoices('codex'), data.ensureChoices('codex')]);
  answer(0).resolve(choicesWith('a'));
  const [first, second] = await both;
  expect(first).toBe(second);

  clock.now += 4_999;
  expect(await data.ensureChoices('codex')).toBe(first);
  // An age of 4,999 ms is still below the limit of 5,000. One more millisecond makes it equal,
  // which no longer counts as fresh, so a second request goes out.
  clock.now += 1;
  void data.ensureChoices('codex');
  expect(requests).toHaveLength(2);
});

it('gives those who wait the newer answer, whichever arrives first', async () => {
  const { data, store, answer } = openAccount();
  const early = data.ensureChoices('codex');
  // Forcing sends a second request although the first is still open. The first answer then comes
  // too late to be kept, and its caller gets the newer one.
  const forced = data.ensureChoices('codex', { force: true });
  answer(1).resolve(choicesWith('new'));
  await forced;
  answer(0).resolve(choicesWith('old'));

  expect(await early).toBe(await forced);
  expect(namesOf(store.getState().choicesByHarness.codex!)).toEqual(['new']);
});

it('keeps only models that can be used, and no default where there are none', async () => {
  const { data, answer } = openAccount();
  const loading = data.ensureChoices('codex');
  answer(0).resolve({
    groups: [{ source: 'gateway_issued', models: [{ name: 'a', status: 'retired' }] }],
    default_choice: { model: 'a', credential_source: 'gateway_issued' },
    unavailable_subscriptions: [],
  });
  // The retired model is filtered out, which leaves its group empty. Without any usable model the
  // groups become null and the default is dropped, and an empty list of unavailable subscriptions
  // is left out too.
  expect(await loading).toEqual({ groups: null, fetchedAt: 1_000_000 });
});

it('keeps what it knows when a refresh fails, and asks nothing for an agent never looked at', async () => {
  const { data, clock, requests, answer } = openAccount();
  expect(await data.refreshChoices('codex', 600_000)).toBeUndefined();
  expect(requests).toEqual([]);

  const loading = data.ensureChoices('codex');
  answer(0).resolve(choicesWith('a'));
  const known = await loading;
  // Exactly as old as the caller allows, which is already too old, so the refresh asks again.
  clock.now += 600_000;
  const refreshing = data.refreshChoices('codex', 600_000);
  answer(1).reject(new Error('offline'));
  // A failed refresh keeps the known choices but stamps them with the present time, so they count
  // as fresh for another five seconds before the service is asked again.
  expect(await refreshing).toEqual({ ...known, fetchedAt: clock.now });

  clock.now += 10_000;
  const asking = data.ensureChoices('codex');
  answer(2).reject(new Error('offline'));
  expect(await asking).toEqual({ ...known, fetchedAt: clock.now });
  const first = data.ensureChoices('claude_code');
  answer(3).reject(new Error('offline'));
  // With nothing known to fall back on, `isUnknown` tells a failed request from an answer that had
  // no models.
  expect(await first).toEqual({ groups: null, isUnknown: true, fetchedAt: clock.now });
});

it('lets a configuration that was just changed win over one that is on its way', async () => {
  const { data, store, requests, answer } = openAccount();
  // These choices are as new as the clock and would be served without a request. That one is sent
  // at the end shows that applying a configuration also expires the choices.
  store.setModelChoices('codex', { groups: null, fetchedAt: 1_000_000 });
  const loading = data.ensureModelConfig();
  const changed: ModelConfig = { active_source: 'byok' };
  data.applyModelConfig(changed);
  answer(0).resolve({ active_source: 'tolvenar' });

  expect(await loading).toBe(changed);
  void data.ensureChoices('codex');
  expect(requests.map(({ operation }) => operation)).toEqual([
    'account.GetModelConfig',
    'catalog.ListModelChoices',
  ]);
});

it('brings nothing of one user to the next', async () => {
  const { data, store, answer } = openAccount();
  const config = data.ensureModelConfig();
  const changing = data.setAutoSourceFallback(true);
  const manifests = data.ensureManifests();
  // All three requests are still open here: 0 is the configuration, 1 the change and 2 the
  // manifests. After signing out, the configuration load fails, while the manifests, which views
  // can do without, give null.
  store.setAccount({ status: 'signedOut' });
  answer(0).resolve({ active_source: 'byok' });
  answer(2).resolve({ items: [{ harness: 'codex', status: 'published' }] });
  await expect(config).rejects.toThrow('已退出登录');
  expect(await manifests).toBeNull();

  store.setAccount({ status: 'signedIn', userId: 'u2' });
  // The change was begun by u1 and is answered under u2. The user ids differ, so the caller still
  // gets the configuration but the store doesn't.
  answer(1).resolve({ active_source: 'byok', auto_source_fallback: true });
  await changing;
  expect(store.getState()).toMatchObject({ modelConfig: undefined, manifests: undefined });
});

it('keeps what it knows while nobody can tell who is signed in', async () => {
  const { data, store, requests, answer } = openAccount();
  const loading = data.ensureModelConfig();
  answer(0).resolve({ active_source: 'byok' });
  await loading;
  // Unlike signing out, an unknown status forgets nothing, so the same user is later served from
  // the store without a second request.
  store.setAccount({ status: 'unknown' });
  expect(store.getState().modelConfig).toEqual({ active_source: 'byok' });
  store.setAccount({ status: 'signedIn', userId: 'u1' });
  await data.ensureModelConfig();
  expect(requests).toHaveLength(1);
});

it('asks again for whoever signs in what nobody was answered', async () => {
  const { data, store, requests, answer } = openAccount();
  store.setAccount({ status: 'signedOut' });
  const refused = data.ensureManifests();
  answer(0).reject(toApiError(401, { code: 'UNAUTHENTICATED' }));
  expect(await refused).toBeNull();

  // Leaving the signed-out state forgets the account data, so the null from before can't pass for
  // this user's answer.
  store.setAccount({ status: 'signedIn', userId: 'u2' });
  void data.ensureManifests();
  expect(requests).toHaveLength(2);
});

it('knows that an account has no balance, but not when asking failed', async () => {
  const { data, requests, answer } = openAccount();
  const failing = data.ensureBalance();
  answer(0).reject(toApiError(503, {}));
  await expect(failing).rejects.toThrow();
  const loading = data.ensureBalance();
  // NOT_FOUND is turned into null, which is kept as an answer, so the third call sends nothing.
  // The 503 before it was thrown on and kept nothing, which is why the second call had to ask.
  answer(1).reject(toApiError(404, { code: 'NOT_FOUND' }));

  expect(await loading).toBeNull();
  expect(await data.ensureBalance()).toBeNull();
  expect(requests).toHaveLength(2);
});

it('asks for everything again after a change elsewhere, and shows the old until then', async () => {
  const { data, store, requests, answer } = openAccount();
  const loading = data.ensureModelConfig();
  answer(0).resolve({ active_source: 'byok' });
  await loading;
  // Naming an agent expires only that agent's choices, so the configuration is still served from
  // the store.
  data.invalidate({ harness: 'codex' });
  await data.ensureModelConfig();
  expect(requests).toHaveLength(1);

  data.invalidate();
  // Invalidating everything leaves the old value in place for screens to show, and only makes the
  // next load ask.
  expect(store.getState().modelConfig).toEqual({ active_source: 'byok' });
  void data.ensureModelConfig();
  expect(requests).toHaveLength(2);
});
