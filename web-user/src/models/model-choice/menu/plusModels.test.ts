/*
 * Tests which rows the Plus list shows and which model a tab falls back on when the user has
 * chosen none. Both parts feed raw groups through buildModelChoiceSections, so they depend on how
 * it builds sections as well as on the functions under test. Model names are single letters, which
 * lets a whole list be compared as one short string.
 */
import type { DefaultChoice, Model, ModelChoiceGroup } from '@qd/contracts/models.ts';
import { formatMessage } from '@qd/core/text.ts';
import { describe, expect, it } from 'vitest';
import type { Translate } from '#kit/text/useT.ts';
import type { ModelChoice } from '../choice.ts';
import { buildModelChoiceSections } from '../sections.ts';
import { plusModelRows, type PlusModelsInput } from './plusModels.ts';
import { tabDefaultPick } from './tabDefaultPick.ts';
import type { ModelTab } from './tabs.ts';

const t: Translate = (pair, values) => formatMessage(pair, 'en', values);
const names = ['a', 'b', 'c', 'd', 'e', 'f', 'g'];
/**
 * Each letter of `recommended` marks the model of that name: 'bd' makes b and d recommended and
 * leaves the other five as 'more'.
 */
const models = (recommended = ''): Model[] =>
  names.map((name) => ({ name, tier: recommended.includes(name) ? 'recommended' : 'more' }));

const platform = (list: Model[]): ModelChoiceGroup => ({ source: 'gateway_issued', models: list });
/**
 * Offers b, which the platform has too, so that the same name can be chosen on either source.
 */
const account: ModelChoiceGroup = {
  source: 'user_subscription',
  source_ref: 'sa_1',
  provider: 'claude',
  models: [{ name: 'b' }],
};

describe('plusModelRows', () => {
  it.each([
    { title: 'what is recommended, recent and chosen', recent: ['e'], chosen: 'g', shown: 'bdeG' },
    {
      title: 'the user’s own selection and the choice',
      myModels: ['f', 'a'],
      chosen: 'c',
      shown: 'faC',
    },
    { title: 'the usual list for a selection of other agents', myModels: ['x'], shown: 'bd' },
    { title: 'the first five where none is recommended', recommended: '', shown: 'abcde' },
    { title: 'the choice among those five', recommended: '', chosen: 'g', shown: 'abcdG' },
    {
      title: 'no choice that runs elsewhere',
      chosen: 'b',
      source: 'user_subscription',
      shown: 'bd',
    },
  ])('shows $title', ({ recommended = 'bd', recent = [], myModels, chosen, source, shown }) => {
    const sections = buildModelChoiceSections(
      { groups: [platform(models(recommended)), account] },
      t,
    );
    // A chosen model runs on the platform unless the case names another source; with nothing
    // chosen, both fields stay undefined.
    const choice = { model: chosen, source: source ?? (chosen && 'gateway_issued') } as ModelChoice;
    const currentTab = source ? 'sub' : 'plus';
    const input: PlusModelsInput = { sections, choice, currentTab, myModels, recent };
    const rows = plusModelRows(input);
    // A capital stands for the checked row: 'bdeG' is four rows in catalog order with g checked,
    // while 'faC' keeps the order of the user's selection and adds the choice at its end.
    const text = rows.map(({ model: { name }, isChecked }) =>
      isChecked ? name.toUpperCase() : name,
    );
    expect(text.join('')).toBe(shown);
  });
});

it('takes the service’s default in its own tab alone, else the first model that can be used', () => {
  // The cause is one that the table of known causes lacks, and it isn't 'plan_required', which
  // would leave the model usable.
  const unusable = { choice_available: false, choice_unavailable_cause: 'x' };
  const groups = [
    platform([{ name: 'a', ...unusable }, { name: 'b' }]),
    account,
    { ...account, source_ref: 'sa_2' },
  ];
  // Names the second account on purpose: a fallback to the first usable entry would give sa_1, so
  // only the service's default can lead here.
  const onSecond = { source: 'user_subscription', provider: 'claude', ref: 'sa_2' } as const;
  const defaults: Record<string, DefaultChoice> = {
    onSecond: {
      model: 'b',
      credential_source: 'user_subscription',
      subscription_provider: 'claude',
      source_ref: 'sa_2',
    },
    unusable: { model: 'a', credential_source: 'gateway_issued' },
  };
  const pickIn = (tab: ModelTab, name: string) =>
    tabDefaultPick(tab, buildModelChoiceSections({ groups, defaultChoice: defaults[name] }, t));

  expect(pickIn('sub', 'onSecond')).toEqual({ model: { name: 'b' }, pick: onSecond });
  // The default belongs to the Plus tab, so this tab ignores it and takes its first account.
  expect(pickIn('sub', 'unusable')?.pick).toEqual({ ...onSecond, ref: 'sa_1' });
  // Plus ends at b both times for different reasons: one default lies in another tab, the other
  // names a, which can't be used.
  for (const name of ['onSecond', 'unusable']) {
    const expected = { model: { name: 'b' }, pick: { source: 'gateway_issued' } };
    expect(pickIn('plus', name)).toEqual(expected);
  }
  // No group is a key, so there is nothing to fall back on.
  expect(pickIn('key', 'onSecond')).toBeUndefined();
});
