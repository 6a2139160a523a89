import type { Model, ModelChoiceGroup } from '@qd/contracts/models.ts';
import { formatMessage } from '@qd/core/text.ts';
import { describe, expect, it } from 'vitest';
import type { Translate } from '#kit/text/useT.ts';
import type { ModelChoice } from './choice.ts';
import { enrichModels } from './enrichModels.ts';
import {
  allChoiceModels,
  checkedRowMatcher,
  choiceStillOffered,
  defaultPick,
  findChoiceModel,
  pickForModel,
  pickForSectionModel,
} from './lookups.ts';
import { buildModelChoiceSections } from './sections.ts';

const t: Translate = (pair, values) => formatMessage(pair, 'en', values);
const models = (...names: string[]): Model[] => names.map((name) => ({ name, vendor: 'openai' }));

const platform: ModelChoiceGroup = {
  source: 'gateway_issued',
  is_default_source: true,
  models: models('a', 'b'),
};
const teamKey: ModelChoiceGroup = {
  source: 'user_api_key',
  source_ref: 'team',
  vendor: 'openai',
  models: [{ name: 'b', context_window: 8 }],
};
const ownKey: ModelChoiceGroup = {
  source: 'user_api_key',
  source_ref: 'own',
  vendor: 'zhipu',
  models: models('c'),
};
const account = (id: string): ModelChoiceGroup => ({
  source: 'user_subscription',
  provider: 'claude',
  source_ref: id,
  label: `Account ${id}`,
  models: models('a'),
});

const groups = [platform, teamKey, ownKey, account('sa_1'), account('sa_2')];
const sections = buildModelChoiceSections({ groups }, t);

it('puts accounts before keys before the platform, each account by itself and all keys together', () => {
  expect(sections.sections.map(({ title, ref, parts }) => [title, ref, parts.length])).toEqual([
    ['Your subscriptions · Claude', 'sa_1', 1],
    ['Your subscriptions · Claude', 'sa_2', 1],
    ['BYOK', undefined, 2],
    ['Plus', undefined, 1],
  ]);
  expect(sections.sections[2]!.parts.map(({ label }) => label)).toEqual(['OpenAI', 'Zhipu']);
  expect(sections).toMatchObject({ total: 3, showTitles: true, fromChoices: true });
  expect(allChoiceModels(sections).map(({ name }) => name)).toEqual(['a', 'b', 'c']);
});

it('shows the plain catalog by vendor when nothing else is offered', () => {
  const catalogModels = [{ name: 'x' }, ...models('a', 'a')];
  const unavailable = [{ source_ref: 'sa_3', provider: 'glm', cause: 'no_models' }];
  const found = buildModelChoiceSections(
    { groups: [{ ...platform, models: [] }], catalogModels, unavailable, managedIds: ['plus'] },
    t,
  );
  expect(found).toMatchObject({
    sections: [{ source: 'catalog', parts: [{ label: 'OpenAI' }, { label: 'Other' }] }],
    ...{ total: 2, fromChoices: false, unavailableSubs: unavailable, managed: ['plus'] },
  });
  expect(buildModelChoiceSections({ groups: null }, t).sections).toEqual([]);
});

it('follows the service’s suggestion, but not the user’s own last choice', () => {
  const suggest = (from_last_choice: boolean) => {
    const defaultChoice = { model: 'a', credential_source: 'gateway_issued', from_last_choice };
    return buildModelChoiceSections({ groups, defaultChoice } as never, t).serverDefault;
  };
  expect([suggest(false)?.model, suggest(true)]).toEqual(['a', undefined]);
});

describe('a remembered choice', () => {
  it.each<{ choice: ModelChoice; isOffered: boolean }>([
    { choice: { model: 'gone' }, isOffered: true },
    {
      choice: { model: 'a', source: 'user_subscription', provider: 'claude', ref: '1' },
      isOffered: true,
    },
    {
      choice: { model: 'a', source: 'user_subscription', provider: 'claude', ref: 'sa_3' },
      isOffered: false,
    },
    { choice: { model: 'b', source: 'user_api_key', ref: 'team' }, isOffered: true },
    { choice: { model: 'b', source: 'user_api_key', ref: 'own' }, isOffered: false },
    { choice: { source: 'user_api_key', ref: 'own' }, isOffered: true },
    { choice: { model: 'c', source: 'gateway_issued' }, isOffered: false },
  ])('$choice is still offered: $isOffered', ({ choice, isOffered }) => {
    expect(choiceStillOffered(sections, choice)).toBe(isOffered);
  });

  it('is checked once, however many sources offer its model', () => {
    const checked = (choice: ModelChoice) => {
      const isChecked = checkedRowMatcher(sections, choice);
      return sections.sections.flatMap((section) =>
        section.models.filter(({ name }) => isChecked(name, section)).map(() => section.key),
      );
    };
    expect(checked({ model: 'a' })).toEqual(['gateway_issued']);
    expect(checked({ model: 'b', source: 'user_api_key', ref: 'team' })).toEqual(['user_api_key']);
    expect(checked({ model: 'a', source: 'user_subscription', provider: 'claude' })).toEqual([
      'user_subscription:sa_1',
    ]);
    expect(checked({})).toEqual([]);
  });

  it('gives the record of its own key', () => {
    const choice: ModelChoice = { model: 'b', source: 'user_api_key', ref: 'team' };
    expect(findChoiceModel(sections, choice)).toMatchObject({ context_window: 8 });
    expect(findChoiceModel(sections, { model: 'b' })).toMatchObject({ vendor: 'openai' });
  });
});

it('never runs a model on a key that lacks it while another has it', () => {
  const keys = [{ ...teamKey, is_default_source: true }, ownKey];
  const all = buildModelChoiceSections({ groups: keys }, t);
  expect(pickForModel(all, 'c')).toEqual({ source: 'user_api_key', ref: 'own' });
  expect(pickForSectionModel(all.sections[0]!)).toEqual({ source: 'user_api_key', ref: 'team' });
  expect(defaultPick(sections)).toEqual({ source: 'gateway_issued' });
});

describe('missing names', () => {
  const named: Model = { name: 'gpt-x', display_name: 'GPT-X', vendor: 'google' };
  const enriched = (name: string, catalog: Model[]) => {
    const bare: ModelChoiceGroup = { ...ownKey, models: [{ name, vendor: 'other' }] };
    return enrichModels([bare], catalog)[0]!.models![0];
  };

  it.each([
    { name: 'openai/gpt-x', catalog: [named], display_name: 'GPT-X', vendor: 'google' },
    { name: 'openai/gpt-x', catalog: [], display_name: undefined, vendor: 'openai' },
    { name: 'constructor/x', catalog: [], display_name: undefined, vendor: 'other' },
  ])('of $name come from $catalog, else from the path', ({ name, catalog, ...found }) => {
    expect(enriched(name, catalog)).toEqual({ name, ...found });
  });

  it('leave everything else the same object', () => {
    const complete = { ...platform, models: [named] };
    expect(enrichModels([complete], [])[0]).toBe(complete);
  });
});
