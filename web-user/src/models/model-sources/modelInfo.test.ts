import { expect, it, vi } from 'vitest';
import type { Services } from '#app/services/services.ts';
import { cachedModelInfo, fallbackOrderOf, harnessOfSubscriptionProvider } from './modelInfo.ts';

function serviceWith(answer: () => unknown) {
  const call = vi.fn(async () => answer());
  return { call: call as unknown as Services['call'], count: () => call.mock.calls.length };
}

it('asks once for all rows, and never for another user', async () => {
  const items = [{ name: 'a' }];
  const [own, other] = [serviceWith(() => ({ items })), serviceWith(() => ({ items }))];
  await Promise.all([own, own, other].map(({ call }) => cachedModelInfo(call)));
  expect([own.count(), other.count()]).toEqual([1, 1]);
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
