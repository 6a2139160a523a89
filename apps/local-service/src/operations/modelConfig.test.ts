/*
 * Checks through a real client which model sources and models users are offered, what the account
 * calls change, and when a new session is refused. One service and one main client serve the whole
 * run, and only the switches are reset between tests. Tests that need a user with other sources
 * sign in a client with its own email. Expected ids such as `sa_personal` and `byok_plus` come
 * from the data that the service starts with.
 */
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import type { Model, ModelChoiceGroup, ModelChoices } from '@qd/contracts/models.ts';
import type { AssistantModelItem } from '@qd/contracts/modelSources.ts';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;

beforeAll(async () => {
  service = await startLocalService({ pace: 0 });
  client = await createTestClient(service);
});
// Tests turn on `planMissing` and `sessionsNeedPlan`, which would otherwise change the answers in
// the tests after them.
afterEach(() => service.switches.reset());
afterAll(() => service.close());

const choices = (harness: string): Promise<ModelChoices> =>
  client.call('catalog.ListModelChoices', { harness });
/**
 * A group without a ref goes by its source, and a missing list of groups counts as empty.
 */
const refs = ({ groups = [] }: ModelChoices) =>
  groups.map(({ source, source_ref }) => source_ref ?? source);

it('offers each agent the sources that it can run on, and says why it can’t use the others', async () => {
  const claude = await choices('claude_code');
  const codex = await choices('codex');

  // The order counts here as well as the members.
  expect(refs(claude)).toEqual([
    ...['sa_personal', 'sa_studio', 'byok_plus', 'byok_router', 'gateway_issued'],
  ]);
  // The list has to have just these three entries in this order, though each may carry more fields
  // than are named.
  expect(claude.unavailable_subscriptions).toMatchObject([
    { source_ref: 'sa_chatgpt', cause: 'harness_unsupported' },
    { source_ref: 'sa_copilot', cause: 'harness_unsupported' },
    { source_ref: 'sa_glm', cause: 'no_models' },
  ]);
  // Joining kind and label lets one comparison check both along with the order.
  expect(claude.fallback_order?.map(({ group, label }) => `${group} ${label}`)).toEqual([
    ...['subscription Personal', 'subscription Studio', 'byok Router', 'platform Plus'],
  ]);
  expect(refs(codex)).toEqual([
    ...['sa_chatgpt', 'byok_plus', 'byok_openai', 'byok_openai_old', 'byok_router'],
    'gateway_issued',
  ]);
  expect((await choices('pi')).unavailable_subscriptions).toContainEqual(
    expect.objectContaining({ source_ref: 'sa_copilot', cause: 'plan_not_covered' }),
  );
});

it('marks the models that a source can’t run, and those that wait for a plan', async () => {
  // Gives undefined when the platform's group is missing, which fails the checks below rather than
  // passing them.
  const platformModels = async (harness: string) => {
    const { groups = [] } = await choices(harness);
    return groups.find(({ source }: ModelChoiceGroup) => source === 'gateway_issued')?.models;
  };
  expect(await platformModels('codex')).toContainEqual(
    expect.objectContaining({
      name: 'gemini-3.8-flash',
      choice_unavailable_cause: 'gateway_responses_unsupported',
    }),
  );
  // From here on the user counts as having no plan, so the same group now names the plan as the
  // cause.
  service.switches.set({ planMissing: true });
  expect(await platformModels('claude_code')).toContainEqual(
    expect.objectContaining({
      name: 'claude-opus-5-5',
      choice_unavailable_cause: 'plan_required',
    }),
  );
});

it('keeps whether sources are switched by themselves', async () => {
  const changed = await client.call('account.SetAutoSourceFallback', { enabled: true });
  expect(changed).toMatchObject({ active_source: 'tolvenar', auto_source_fallback: true });
  // The change answers with the whole config, so an equal second read shows that it was stored.
  expect(await client.call('account.GetModelConfig')).toEqual(changed);
});

it('lists what a subscription could run before there is one', async () => {
  const newcomer = await createTestClient(service, { email: 'none@example.com' });
  const query = { credential_source: 'user_subscription' };
  const { items } = await newcomer.call('catalog.ListModels', query);
  // Gives the vendor of each model that the provider's subscription could run, with repeats.
  const openTo = (provider: string) =>
    (items as Model[])
      .filter((model) => model.subscription_access?.some((access) => access.provider === provider))
      .map(({ vendor }) => vendor);
  // Several models may share a vendor, so sets are compared.
  expect(new Set(openTo('claude'))).toEqual(new Set(['anthropic']));
  // No model is open to this provider, which fits the cause `no_models` that its account gets in
  // the first test.
  expect(openTo('glm')).toEqual([]);
  // With a harness the list is cut down to what the user's own sources offer, and this user has no
  // subscription.
  expect(await newcomer.call('catalog.ListModels', { ...query, harness: 'codex' })).toEqual({
    items: [],
  });
});

it('says what background work runs on, and follows the user’s choice', async () => {
  // Reads the list anew each time, so a call after the change sees the change.
  const itemOf = async (ref: string) => {
    const { items } = await client.call('assistant.GetAssistantModels');
    return items.find(({ source_ref }: AssistantModelItem) => source_ref === ref);
  };
  const account_id = 'sa_personal';
  expect(await itemOf(account_id)).toMatchObject({
    ...{ auto: true, effective_model: 'claude-haiku-5-5' },
  });
  const model = 'claude-sonnet-5-5';
  // Choosing a model for the account ends its automatic choice, so `auto` turns false below.
  await client.call('account.SetSubscriptionAssistantModel', { account_id, model });
  expect(await itemOf(account_id)).toMatchObject({ auto: false, effective_model: model });
  expect(await itemOf('byok_openai_old')).not.toHaveProperty('effective_model');
  // The chosen model reaches two of the purposes, while session titles stay on the plan's key.
  expect(await client.call('assistant.GetSystemTaskModels')).toMatchObject({
    items: [
      { purpose: 'assistant', model, effective_source: 'subscription', source_ref: account_id },
      { purpose: 'system_repair', model },
      { purpose: 'session_title', effective_source: 'byok', source_ref: 'byok_plus' },
    ],
  });
});

it('runs nothing on the balance where that is closed', async () => {
  const user = await createTestClient(service, { email: 'closed@example.com' });
  const row = { active_source: 'tolvenar', tolvenar_source_enabled: false };
  // The row is written straight into the table, under the id of a user made for this test, so the
  // main client's balance stays open.
  service.switches.put({ table: 'modelConfigs', id: user.userId, row });
  // These three handlers check the balance source before they change anything, so they fail with
  // the same reason.
  for (const call of [
    user.call('account.SetByokFallback', { enabled: true }),
    user.call('account.UpdatePlatformModels', { reset_models: true }),
    user.call('account.IssueSubKey', { user_id: user.userId }),
  ]) {
    await expect(call).rejects.toMatchObject({
      body: { code: 'FORBIDDEN', details: { reason: 'tolvenar_source_disabled' } },
    });
  }
});

it('gives a new user the platform’s models alone, and no balance', async () => {
  const newcomer = await createTestClient(service, { email: 'new@example.com' });
  expect(refs(await newcomer.call('catalog.ListModelChoices', { harness: 'codex' }))).toEqual([
    'gateway_issued',
  ]);
  // A user without a balance gets an error, not a balance of zero.
  await expect(newcomer.call('account.GetBalance')).rejects.toMatchObject({
    body: { code: 'NOT_FOUND' },
  });
  expect(await newcomer.call('machine.ListMachines')).toEqual({ machines: [] });
});

describe('a new session', () => {
  // Rows below spread this and then add the one thing that makes the call fail.
  const subscription = { credential_source: 'user_subscription', subscription_provider: 'claude' };

  // Each row is sent as the whole call. The code is the same for all five, so `details` is what
  // tells the causes apart.
  it.each([
    {
      why: 'full access that nobody confirmed',
      wanted: { permission_mode: 'full' },
      details: { field: 'confirm_full_access' },
    },
    {
      why: 'an account that is gone',
      wanted: { ...subscription, subscription_account_id: 'sa_former' },
      details: { reason: 'source_unavailable' },
    },
    {
      why: 'a key that the agent can’t use',
      wanted: { credential_source: 'user_api_key', byok_key_id: 'byok_openai' },
      details: { reason: 'source_unavailable' },
    },
    {
      why: 'a model that its source lacks',
      wanted: { ...subscription, model: 'gpt-6.1-sol' },
      details: { reason: 'model_choice_unavailable', harness: 'claude_code' },
    },
    {
      why: 'a retired model',
      wanted: { harness: 'codex', model: 'gpt-5' },
      details: { reason: 'model_choice_unavailable', harness: 'codex' },
    },
  ])('is refused for $why', async ({ wanted, details }) => {
    await expect(client.call('session.CreateSession', wanted)).rejects.toMatchObject({
      body: { code: 'INVALID_ARGUMENT', details },
    });
  });

  it('is refused without a plan only where the test asks for it', async () => {
    service.switches.set({ planMissing: true });
    // A missing plan alone doesn't stop a session. This call has to succeed, or the test fails
    // here.
    await client.call('session.CreateSession', { model: 'claude-opus-5-5' });
    // Both switches are on now, and that combination refuses even a call without fields.
    service.switches.set({ sessionsNeedPlan: true });
    await expect(client.call('session.CreateSession')).rejects.toMatchObject({
      body: { code: 'PLAN_REQUIRED' },
    });
  });
});
