import type { ModelConfig } from '@qd/contracts/models.ts';
import type { SubscriptionLogin } from '@qd/contracts/modelSources.ts';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
let aheadMs = 0;
beforeAll(async () => {
  service = await startLocalService({ now: () => Date.now() + aheadMs });
  client = await createTestClient(service);
});
afterAll(() => service.close());

const start = (provider: string, more: object = {}): Promise<SubscriptionLogin> => {
  const terms = { provider, accept_terms: true };
  return client.call('account.StartSubscriptionLogin', { ...terms, new_account: true, ...more });
};
const read = ({ login_id }: SubscriptionLogin): Promise<SubscriptionLogin> =>
  client.call('account.GetSubscriptionLogin', { login_id });
const submit = ({ login_id }: SubscriptionLogin, code: string): Promise<SubscriptionLogin> =>
  client.call('account.SubmitSubscriptionLoginCode', { login_id, code });
const accountOf = async ({ account_id }: SubscriptionLogin) =>
  ((await client.call('account.GetModelConfig')) as ModelConfig).subscriptions?.find(
    (account) => account.account_id === account_id,
  );

/** Opens the provider's page and decides there. */
function decide(login: SubscriptionLogin, decision = 'sign_in', code = ''): Promise<Response> {
  const address = new URL(login.verification_url!);
  address.searchParams.set('decision', decision);
  address.searchParams.set('code', code);
  return fetch(address, { redirect: 'manual' });
}

describe('a sign-in ends well', () => {
  it('with the code that the page shows', async () => {
    const login = await start('claude', { name: 'Third' });
    expect(login.status).toBe('starting');
    expect((await read(login)).status).toBe('awaiting_code');
    const page = await (await decide(login)).text();
    const code = /<input readonly value="([^"]+)"/.exec(page)![1]!;
    expect(await submit(login, 'guessed')).toMatchObject({
      ...{ status: 'awaiting_code', error: 'That isn’t the code from the page.' },
    });
    expect(await submit(login, code)).toMatchObject({ status: 'succeeded' });
    expect(await accountOf(login)).toMatchObject({ name: 'Third', is_default: false });
  });

  it('with the address that a browser can’t open', async () => {
    const login = await start('chatgpt', { new_account: undefined, account_id: 'sa_work' });
    await read(login);
    const address = (await decide(login)).headers.get('location')!;
    expect(address).toMatch(/^http:\/\/localhost:1455\/auth\/callback\?code=/);
    await expect(submit(login, 'http://localhost:1455/auth/callback')).rejects.toMatchObject({
      body: { details: { reason: 'invalid_callback' } },
    });
    expect(await submit(login, address)).toMatchObject({ status: 'succeeded' });
    expect(await accountOf(login)).toMatchObject({ name: 'Work', state: 'active' });
  });

  it('on another device, with the code that the app shows', async () => {
    const login = await start('chatgpt', { name: 'Phone', method: 'device_code' });
    expect((await read(login)).status).toBe('awaiting_user');
    await decide(login, 'sign_in', 'other');
    expect((await read(login)).status).toBe('awaiting_user');
    await decide(login, 'sign_in', login.user_code);
    expect((await read(login)).status).toBe('succeeded');
  });
});

it('a sign-in ends when it is refused, cancelled or too old', async () => {
  const refused = await start('opencode');
  await decide(refused, 'refuse');
  expect(await read(refused)).toMatchObject({
    ...{ status: 'failed', error: 'The sign-in was refused.' },
  });

  const cancelled = await start('opencode');
  await client.call('account.CancelSubscriptionLogin', { login_id: cancelled.login_id });
  expect((await decide(cancelled)).status).toBe(400);

  const late = await start('opencode');
  await read(late);
  aheadMs += 10 * 60_000;
  expect((await read(late)).status).toBe('expired');
  expect(await accountOf(late)).toBeUndefined();
});

it('a provider has one sign-in at a time', async () => {
  const first = await start('copilot', { name: 'First' });
  expect(await start('copilot', { name: 'Second' })).toEqual(first);
  const again = start('copilot', { new_account: undefined, account_id: 'sa_copilot' });
  await expect(again).rejects.toMatchObject({
    body: { code: 'CONFLICT', details: { reason: 'login_in_progress' } },
  });
});

it.each([
  { provider: 'glm', more: {}, reason: 'use_key_connect' },
  { provider: 'claude', more: { name: 'PERSONAL' }, reason: 'name_taken' },
  { provider: 'claude', more: { name: 'x'.repeat(33) }, reason: 'name_invalid' },
])('no sign-in begins: $reason', async ({ provider, more, reason }) => {
  await expect(start(provider, more)).rejects.toMatchObject({ body: { details: { reason } } });
});

it('hands the default on when its account is disconnected', async () => {
  const { subscriptions }: ModelConfig = await client.call('account.DisconnectSubscription', {
    account_id: 'sa_personal',
  });
  expect(subscriptions?.filter(({ provider }) => provider === 'claude')[0]).toMatchObject({
    ...{ account_id: 'sa_studio', is_default: true },
  });
});
