import { describe, expect, it } from 'vitest';
import type { SourcePick } from '../choice.ts';
import {
  compactTokenCount,
  previewedChange,
  switchChoice,
  type SwitchInput,
} from './modelSwitch.ts';

const onAccount = (ref: string): SourcePick => ({
  source: 'user_subscription',
  provider: 'claude',
  ref,
});
const current = { model: 'a', pick: onAccount('sa_1') };

describe('switchChoice', () => {
  it.each<Partial<SwitchInput> & { why: string; to: object | undefined }>([
    { why: 'nothing for the same model and account', pick: onAccount('1'), to: undefined },
    { why: 'another account', pick: onAccount('sa_2'), to: { model: 'a', ...onAccount('sa_2') } },
    {
      why: 'another model, on the source of before',
      model: { name: 'b', reasoning_efforts: ['low'] },
      pickedEffort: 'low',
      to: { model: 'b', ...onAccount('sa_1'), effort: 'low' },
    },
    {
      why: 'no effort that the new model lacks',
      model: { name: 'b' },
      pickedEffort: 'low',
      to: { model: 'b', ...onAccount('sa_1') },
    },
    {
      why: 'a certain key in place of any',
      pick: { source: 'user_api_key', ref: 'k1' },
      current: { model: 'a', pick: { source: 'user_api_key' } },
      to: { model: 'a', source: 'user_api_key', ref: 'k1' },
    },
  ])('is $why', ({ why: _why, to, ...input }) => {
    expect(switchChoice({ model: { name: 'a' }, current, ...input })).toEqual(to);
  });
});

it('lets the chat get shorter unless the service says that there is no need', () => {
  const compact = (preview?: object) => previewedChange({ model: 'a' }, 'A', preview).compact;
  expect([compact(), compact({}), compact({ compact_needed: false })]).toEqual([true, true, false]);
});

it.each([
  [999, '999'],
  [34_600, '35K'],
  [1_240_000, '1.2M'],
  [2_000_000, '2M'],
])('writes %i tokens as %s', (count, text) => expect(compactTokenCount(count)).toBe(text));
