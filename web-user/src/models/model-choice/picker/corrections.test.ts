/*
 * Checks the pure functions that repair a choice against one small set of offers, built by the
 * same section code that the picker's data relies on. Each case starts from `facts` and overrides
 * only what it is about.
 */
import type { Model, ModelChoiceGroup } from '@qd/contracts/models.ts';
import { formatMessage } from '@qd/core/text.ts';
import { describe, expect, it } from 'vitest';
import type { Translate } from '#kit/text/useT.ts';
import type { NewTaskChoice } from '../choice.ts';
import { defaultEffort } from '../effortLevels.ts';
import { allChoiceModels } from '../lookups.ts';
import { buildModelChoiceSections } from '../sections.ts';
import {
  choiceAfterHarnessChange,
  correctChoice,
  withoutUltra,
  type ChoiceFacts,
} from './corrections.ts';

const t: Translate = (pair, values) => formatMessage(pair, 'en', values);
/**
 * One model for each state: usable, unusable, and locked behind the plan. Only the second may cost
 * the user the choice.
 */
const platformModels: Model[] = [
  { name: 'a', tier: 'recommended', reasoning_efforts: ['low', 'high', 'ultra'] },
  { name: 'gone', choice_available: false, choice_unavailable_cause: 'other' },
  { name: 'paid', choice_available: false, choice_unavailable_cause: 'plan_required' },
];
/**
 * `b` exists only on key `k1`, so `k2` stands for a key that was removed while its model is still
 * known.
 */
const groups: ModelChoiceGroup[] = [
  { source: 'gateway_issued', models: platformModels },
  { source: 'user_api_key', source_ref: 'k1', models: [{ name: 'b', reasoning_efforts: ['low'] }] },
];
const sections = buildModelChoiceSections({ groups }, t);
/**
 * `pi` comes first here, yet a lost agent is replaced by `codex`: the first of `harnessList`
 * counts, not the first manifest.
 */
const facts: ChoiceFacts = {
  manifests: [
    { harness: 'pi', status: 'published' },
    { harness: 'codex', status: 'published' },
  ],
  models: allChoiceModels(sections),
  sections,
  noUltra: false,
};

const onPlatform = { harness: 'codex', source: 'gateway_issued' } as const;
const ultra: NewTaskChoice = { ...onPlatform, model: 'a', effort: 'ultra' };

describe('correctChoice', () => {
  // A case without `to` expects no correction. In the last one `ultra` is lost, `low` and `high`
  // remain, and without `xhigh` the last of them, `high`, is taken.
  it.each<{ why: string; from: NewTaskChoice; to?: NewTaskChoice; given?: Partial<ChoiceFacts> }>([
    { why: 'keeps what is offered', from: ultra },
    { why: 'keeps a model that only needs the plan', from: { ...onPlatform, model: 'paid' } },
    {
      why: 'forgets nothing while data is on its way',
      from: { ...ultra, harness: 'old', model: 'x' },
      given: { manifests: undefined, models: undefined },
    },
    {
      why: 'replaces an agent that is gone, and keeps the effort',
      from: { ...ultra, harness: 'old' },
      to: { harness: 'codex', effort: 'ultra' },
    },
    {
      why: 'drops a model that is gone, with its source',
      from: { ...onPlatform, model: 'x' },
      to: { harness: 'codex' },
    },
    {
      why: 'drops a model that can’t be used',
      from: { ...onPlatform, model: 'gone' },
      to: { harness: 'codex' },
    },
    {
      why: 'drops a key that is gone, and an effort that the model lacks',
      from: { harness: 'codex', model: 'b', source: 'user_api_key', ref: 'k2', effort: 'high' },
      to: { harness: 'codex', model: 'b' },
    },
    {
      why: 'takes the nearest effort where nothing runs in parallel',
      from: ultra,
      to: { ...ultra, effort: 'high' },
      given: { noUltra: true },
    },
  ])('$why', ({ from, to, given }) => {
    const corrected = correctChoice(from, { ...facts, ...given });
    // Identity matters: `useChoiceCorrections` reports any other object as a correction, even an
    // equal copy.
    if (to) expect(corrected).toEqual(to);
    else expect(corrected).toBe(from);
  });
});

it('takes model and source along to another agent that has them, else the plan’s default', () => {
  const value: NewTaskChoice = { harness: 'codex', effort: 'low' };
  const previous: NewTaskChoice = { harness: 'pi', model: 'b', source: 'user_api_key', ref: 'k1' };
  const after = (before: NewTaskChoice) => choiceAfterHarnessChange(value, before, sections);
  // Key `k1` still offers `b`, so model, source and ref move to `codex`; effort `low` stays since
  // `b` has it.
  expect(after(previous)).toEqual({ ...previous, ...value });
  // `k2` isn't offered, so the default of the `plus` tab steps in: `a` on the platform.
  expect(after({ ...previous, ref: 'k2' })).toEqual({ ...value, ...onPlatform, model: 'a' });
});

it('leaves the default effort as it is where ultra can’t run', () => {
  const model: Model = {
    name: 'a',
    reasoning_efforts: ['low', 'medium', 'high', 'xhigh', 'ultra'],
  };
  // `high` is the middle of five. `withoutUltra` stores it as `default_effort`, so the four that
  // remain don't shift it.
  expect(defaultEffort(withoutUltra(model))).toBe('high');
});
