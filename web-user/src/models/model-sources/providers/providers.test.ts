/*
 * Checks how providers, keys, recommended models and subscription accounts are named and chosen,
 * by calling the helpers directly with small hand-made rows. There is no service and no rendering.
 * The fixtures of each group are shared by its cases, so a change to one row can shift the
 * expected result of several tests. Many inputs are picked for an edge: blank labels, odd
 * capitals, names inherited from `Object`, or models that a key no longer lists.
 */
import type { ByokConfig, SubscriptionAccount } from '@qd/contracts/models.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { formatMessage } from '@qd/core/text.ts';
import { describe, expect, it } from 'vitest';
import type { Translate } from '#kit/text/useT.ts';
import {
  accountLabel,
  modelAccountErrorText,
  sortAccountsByProvider,
  uniqueAccountName,
  validateAccountName,
} from './accountNames.ts';
import { BYOK_PROVIDERS, isValidCustomBaseUrl, providerByBaseUrl } from './byokProviders.ts';
import { byokKeyLabel, listByoks } from './keyRows.ts';
import { recommendedModels } from './recommendedModels.ts';

/**
 * Texts are rendered in English, so the expected strings below are the `en` side of each pair.
 */
const t: Translate = (pair, values) => formatMessage(pair, 'en', values);

// Outer spaces and trailing slashes are ignored, but the rest must match exactly: capitals in the
// host or one more path segment (`/eu`) make the address unknown.
it('knows a provider by its address alone, however that ends', () => {
  const idOf = (address: string) => providerByBaseUrl(address)?.id;
  expect(idOf(' https://api.openai.com/v1// ')).toBe('openai');
  expect(idOf('https://API.openai.com/v1')).toBeUndefined();
  expect(idOf('https://api.openai.com/v1/eu')).toBeUndefined();
});

// The bases of cloudflare and azure hold placeholders in braces, so they count as incomplete until
// the user fills them in.
it('takes an address for complete once nothing is left to fill in', () => {
  const open = BYOK_PROVIDERS.filter(({ base }) => !isValidCustomBaseUrl(base));
  expect(open.map(({ id }) => id)).toEqual(['cloudflare', 'azure']);
  for (const { base } of open) {
    // Putting `own` in place of each `{word}` must be enough to make the base valid, so a
    // placeholder may hold word characters only.
    expect(isValidCustomBaseUrl(base.replaceAll(/\{\w+\}/g, 'own'))).toBe(true);
  }
  // Refused for having no host, for plain http, and for a space in the host.
  expect(['https://', 'http://a.example', 'https://a b'].some(isValidCustomBaseUrl)).toBe(false);
});

describe('byokKeyLabel', () => {
  // The masked key ends in `9f3a`, the four characters that a key without a label shows. The port
  // is there to prove that the host is shown with it.
  const key = { base_url: 'https://gw.example:8443/v1', masked_key: 'sk-…9f3a' };
  it.each<[ByokConfig, string]>([
    [{ ...key, managed_by: 'system', label: ' ' }, 'Plus'],
    [{ ...key, label: ' Work ' }, 'Work'],
    [{ ...key, base_url: 'https://api.moonshot.cn/v1/' }, 'Moonshot (Kimi) ··9f3a'],
    [key, 'gw.example:8443 ··9f3a'],
    [{ ...key, base_url: 'no address' }, 'no address ··9f3a'],
  ])('of %o is %s', (row, label) => expect(byokKeyLabel(row, t)).toBe(label));
});

// An empty list is not nullish, so `??` keeps it. With `||` the result would be the same, but a
// check on length would bring `k1` back for a user who has no keys.
it('prefers an empty list of keys to the one key of an older service', () => {
  const byok = { byok_id: 'k1' };
  expect([listByoks({ byoks: [], byok }), listByoks({ byok }), listByoks({})]).toEqual([
    [],
    [byok],
    [],
  ]);
});

describe('recommendedModels', () => {
  const key = { listed: ['gpt-6-sol', 'gpt-6.1-sol', 'mistral-large-3', 'other'], baseUrl: '' };
  // The ranks are out of order on purpose. `gone` ranks first but is not in `listed`, so it is
  // dropped, which leaves `gpt-6-sol` (1) before `other` (2).
  const served = [
    { model: 'other', recommended_rank: 2 },
    { model: 'gone', recommended_rank: 0 },
    { model: 'gpt-6-sol', recommended_rank: 1 },
  ];
  // The Mistral case contains two known fragments once lowercased, and `openai.com` wins because
  // its rule stands earlier, not because of its place in the address. The provider `constructor`
  // must not find the property that plain objects inherit.
  it.each([
    { why: 'the service’s own', input: { recommended: served }, picks: ['gpt-6-sol', 'other'] },
    {
      why: 'the provider’s, where the service names only models that are gone',
      input: { provider: 'openai', recommended: [served[1]!] },
      picks: ['gpt-6.1-sol', 'gpt-6-sol'],
    },
    {
      why: 'by the first known part of the address',
      input: { baseUrl: 'https://Mistral.AI/openai.com' },
      picks: ['gpt-6.1-sol', 'gpt-6-sol'],
    },
    {
      why: 'of all vendors at an unknown address',
      input: { provider: 'constructor' },
      picks: ['gpt-6.1-sol', 'gpt-6-sol', 'mistral-large-3'],
    },
    {
      why: 'a gateway’s, whatever the provider',
      input: { provider: 'openai', listed: ['gpt-6-sol', 'openai/gpt-6.1-sol'] },
      picks: ['openai/gpt-6.1-sol'],
    },
  ])('are $why', ({ input, picks }) => {
    // The order of the spreads matters: `input` comes last, so a case can replace the listed
    // models or the address of `key`.
    const models = recommendedModels({ provider: undefined, recommended: [], ...key, ...input });
    expect(models).toEqual(picks);
  });
});

describe('accounts of one provider', () => {
  const account = (account_id: string, provider: string, name?: string): SubscriptionAccount => ({
    ...{ account_id, provider, state: 'active' },
    name,
  });
  // `sa_2` has no name and so goes by its provider's, `sa_3` holds the next number in small
  // letters, and `sa_4` is of a provider that the client does not know.
  const accounts = [
    account('sa_1', 'claude', 'Work'),
    account('sa_2', 'chatgpt'),
    account('sa_3', 'chatgpt', 'chatgpt (2)'),
    account('sa_4', 'newer'),
  ];

  // ChatGPT is taken by the unnamed `sa_2` and number 2 by `sa_3`, whatever its capitals, so 3 is
  // the first free one. No account is with copilot, so its plain name is free.
  it('get names of their own', () => {
    expect(uniqueAccountName(accounts, 'chatgpt')).toBe('ChatGPT (3)');
    expect(uniqueAccountName(accounts, 'copilot')).toBe('GitHub Copilot');
  });

  // The emoji takes two UTF-16 units, so 32 of them have a `length` of 64 and still pass: the
  // limit counts characters as the user sees them. Names are compared without outer spaces or
  // capitals, and the default name of an unnamed account counts as used.
  it.each([
    { name: '  ', error: 'Enter a name' },
    { name: '🍵'.repeat(32), error: '' },
    { name: '🍵'.repeat(33), error: 'Up to 32 characters' },
    { name: ' WORK ', error: 'Another subscription already uses this name' },
    { name: 'ChatGPT', error: 'Another subscription already uses this name' },
    { name: 'work', accountId: '1', error: '' },
  ])('may be called “$name”, or learn why not: “$error”', ({ error, ...check }) => {
    expect(validateAccountName({ ...check, accounts }, t)).toBe(error);
  });

  // An unknown provider goes first, then ChatGPT before Claude. Accounts of one provider keep
  // their order, as `sa_2` and `sa_3` show.
  it('are listed by provider, newer providers first', () => {
    const ids = sortAccountsByProvider(accounts).map(({ account_id }) => account_id);
    expect(ids).toEqual(['sa_4', 'sa_2', 'sa_3', 'sa_1']);
    const plan = { plan_label: 'Plus', account_hint: 'work' };
    expect(accountLabel({ ...accounts[1]!, ...plan })).toBe('ChatGPT Plus · work');
  });

  // A reason such as `toString` must not reach an inherited property, and an error that is no
  // `ApiError` has no reason at all. Both give null, which lets the caller choose its own text.
  it('explain refusals that are known, and no others', () => {
    const textOf = (reason: string) => {
      const body = { code: 'CONFLICT', details: { reason } };
      return modelAccountErrorText(new ApiError('CONFLICT', 'x', 409, body), t);
    };
    expect(textOf('name_invalid')).toBe('Name can’t be empty and can be up to 32 characters');
    expect([textOf('toString'), modelAccountErrorText(new Error('x'), t)]).toEqual([null, null]);
  });
});
