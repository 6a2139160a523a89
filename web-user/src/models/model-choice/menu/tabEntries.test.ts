/*
 * Tests how sources become entries of a tab, how these are grouped and checked, which tab holds a
 * choice, and how model names are shortened. One shared setup serves most cases: Claude Code is
 * the current agent, while Codex and Pi bring sources of their own. Refs overlap between the
 * agents on purpose, since merging by id is what most of the expected lists depend on.
 */
import type { ModelChoiceGroup } from '@qd/contracts/models.ts';
import { formatMessage, type TextPair } from '@qd/core/text.ts';
import { describe, expect, it } from 'vitest';
import type { Translate } from '#kit/text/useT.ts';
import { buildModelChoiceSections } from '../sections.ts';
import { shortModelName } from './shortModelName.ts';
import { checkedEntry, groupTabEntries, tabEntries } from './tabEntries.ts';
import { tabOfChoice } from './tabs.ts';

const t: Translate = (pair, values) => formatMessage(pair, 'en', values);
const models = [{ name: 'm' }];
/**
 * A key with this ref counts as the platform's own and so moves from the key tab to Plus.
 */
const managedIds = ['plus'];

const subscription = (ref: string, provider: string): ModelChoiceGroup => ({
  source: 'user_subscription',
  source_ref: ref,
  provider,
  models,
});
const key = (ref: string, vendor: string): ModelChoiceGroup => ({
  source: 'user_api_key',
  source_ref: ref,
  vendor,
  label: `Key ${ref}`,
  models,
});
const build = (groups: ModelChoiceGroup[], rest = {}) =>
  buildModelChoiceSections({ groups, managedIds, ...rest }, t);

/**
 * sa_4 is unsupported here but offered by Codex below; sa_2 is offered by no agent, so each takes
 * another path to its reason.
 */
const sections = build(
  [subscription('sa_1', 'claude'), key('own', 'openai'), key('plus', 'tolvenar')],
  {
    unavailable: [
      { source_ref: 'sa_2', provider: 'copilot', cause: 'harness_unsupported' },
      { source_ref: 'sa_3', provider: 'claude', cause: 'plan_not_covered' },
      { source_ref: 'sa_4', provider: 'chatgpt', cause: 'harness_unsupported' },
    ],
  },
);
/**
 * Both offer the key 'team', and Pi repeats sa_1, which the current agent has already.
 */
const others = [
  { harness: 'codex', sections: build([subscription('sa_4', 'chatgpt'), key('team', 'openai')]) },
  { harness: 'pi', sections: build([subscription('sa_1', 'claude'), key('team', 'openai')]) },
];
const input = { sections, others, harness: 'claude_code' };

it('lists what the agent can use, then what it can’t with the reason and the agent that can', () => {
  const rows = (tab: 'sub' | 'key' | 'plus') =>
    tabEntries({ ...input, tab }).map(({ id, ok, why, fix }) => [id, ok, why?.en, fix]);
  // sa_3 stays ok because its plan is the obstacle, not the agent. sa_4 appears once, with the
  // text and fix taken from Codex instead of its own unavailable record. sa_1 isn't repeated for
  // Pi.
  expect(rows('sub')).toEqual([
    ['sub:sa_1', true, undefined, undefined],
    ['sub:sa_3', true, 'This plan isn’t covered', undefined],
    ['sub:sa_4', false, 'Codex only', 'codex'],
    ['sub:sa_2', false, 'Claude Code doesn’t support this subscription', undefined],
  ]);
  // Codex and Pi can both use 'team'; the fix is Codex because it comes first in `others`.
  expect(rows('key')).toEqual([
    ['key:own', true, undefined, undefined],
    ['key:team', false, 'API format not compatible with Claude Code', 'codex'],
  ]);
  expect(rows('plus')).toEqual([['key:plus', true, undefined, undefined]]);
});

it('puts the keys of one vendor below one heading', () => {
  const own = build([key('own', 'openai'), key('router', 'other')]);
  // 'Key team' comes from the other agents and still joins 'Key own', as both have the vendor
  // openai. The vendor 'other' gives no shared heading, so the router key is headed by its own
  // title.
  const groups = groupTabEntries(tabEntries({ ...input, sections: own, tab: 'key' }), 'key');
  const titles = (title: TextPair) => title.en;
  expect(
    groups.map(({ title, entries }) => [title.en, entries.map((e) => titles(e.title))]),
  ).toEqual([
    ['OpenAI', ['Key own', 'Key team']],
    ['Key router', ['Key router']],
  ]);
});

it('checks the model once, where it runs', () => {
  const two = build([key('a', 'openai'), key('b', 'openai')]);
  const entries = tabEntries({ tab: 'key', sections: two, others: [], harness: 'codex' });
  const checked = (ref?: string) =>
    checkedEntry(entries, two, { model: 'm', source: 'user_api_key', ref })?.ref;
  // Both keys offer m. The ref decides where there is one; without it the first key is checked.
  expect([checked('b'), checked()]).toEqual(['b', 'a']);
  // The name matches, but a model run by the platform must not be checked below a key.
  expect(checkedEntry(entries, two, { model: 'm', source: 'gateway_issued' })).toBeUndefined();
});

describe('tabOfChoice', () => {
  it.each([
    { choice: { model: 'm', source: 'user_api_key', ref: 'plus' }, tab: 'plus' },
    { choice: { model: 'm', source: 'user_api_key', ref: 'own' }, tab: 'key' },
    { choice: { model: 'm' }, tab: 'sub', why: 'its first source' },
    { choice: {}, tab: 'sub' },
  ] as const)('$choice is in $tab', ({ choice, tab }) => {
    expect(tabOfChoice(sections, choice)).toBe(tab);
  });
});

// 'GPT-5' has no words after its number to move forward, so it just loses the prefix. 'Claude'
// would be left empty and is kept whole, and 'Grokking' is no match because the prefix must end at
// a word boundary.
it.each([
  ['GPT-5.1 Codex', 'Codex 5.1'],
  ['Claude Sonnet 4.5', 'Sonnet 4.5'],
  ['GPT-5', '5'],
  ['Claude', 'Claude'],
  ['Grokking', 'Grokking'],
])('shortens %s to %s', (name, short) => {
  expect(shortModelName(name)).toBe(short);
});
