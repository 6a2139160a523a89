import { expect, it, vi } from 'vitest';
import type { Services } from '#app/services/services.ts';
import {
  cachedAssistantModels,
  cachedModelInfo,
  fallbackOrderOf,
  harnessOfSubscriptionProvider,
  invalidateAssistantModels,
} from './modelInfo.ts';

function serviceWith(answer: () => unknown) {
  const call = vi.fn(async () => answer());
  return { call: call as unknown as Services['call'], count: () => call.mock.calls.length };
}

it('asks once for all rows, again after a change, and never for another user', async () => {
  const { call, count } = serviceWith(() => ({ items: [] }));
  await Promise.all([cachedAssistantModels(call), cachedAssistantModels(call)]);
  expect(count()).toBe(1);
  invalidateAssistantModels(call);
  await cachedAssistantModels(call);
  const other = serviceWith(() => ({ items: [] }));
  await cachedAssistantModels(other.call);
  expect([count(), other.count()]).toEqual([2, 1]);
});

it('asks again after a failure or an empty answer', async () => {
  const answers = [Promise.reject(new Error('Down')), {}, { items: [{ name: 'a' }] }];
  const { call } = serviceWith(() => answers.shift());
  expect(await cachedModelInfo(call)).toEqual(new Map());
  expect(await cachedModelInfo(call)).toEqual(new Map());
  expect(await cachedModelInfo(call)).toEqual(new Map([['a', { name: 'a' }]]));
});

it('finds the published agent of a subscription, else the usual one', async () => {
  const capabilities = { subscription_providers: ['chatgpt'] };
  const items = [
    { harness: 'draft', status: 'draft', capabilities },
    { harness: 'codex', status: 'published', capabilities },
  ];
  const { call, count } = serviceWith(() => ({ items }));
  const providers = ['chatgpt', 'claude'];
  const found = providers.map((provider) => harnessOfSubscriptionProvider(call, provider));
  expect([await Promise.all(found), count()]).toEqual([['codex', 'claude_code'], 1]);
});

it('reads the steps of an order that it understands', () => {
  const step = { credential_source: 'user_api_key', group: 'byok' };
  expect(fallbackOrderOf({ fallback_order: [null, 'x', { group: 'byok' }, step] })).toEqual([step]);
  expect(fallbackOrderOf({ fallback_order: 'x' })).toBeUndefined();
});
