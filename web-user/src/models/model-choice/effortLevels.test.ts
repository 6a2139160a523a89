/*
 * Pins down how a model's effort levels are read, which one it starts with, and how the style
 * decides which levels show and what they are called. The first group looks at the model's own
 * data, the second at the style drawn from model name and harness.
 */
import type { EffortLevel } from '@qd/contracts/common.ts';
import { describe, expect, it } from 'vitest';
import {
  defaultEffort,
  effortLabel,
  effortsForStyle,
  effortStyle,
  hasEffortChoice,
  modelEfforts,
} from './effortLevels.ts';

describe('the levels of a model', () => {
  const usual = ['low', 'medium', 'high', 'xhigh'];

  // A default counts only if the model offers it: xhigh is taken, but max isn't in the list, so
  // medium is used. Without a list even a given default yields nothing.
  it.each([
    { efforts: ['high', 'low', 'high', 'extreme'], own: undefined, chosen: 'high' },
    { efforts: usual, own: undefined, chosen: 'medium' },
    { efforts: usual, own: 'xhigh', chosen: 'xhigh' },
    { efforts: usual, own: 'max', chosen: 'medium' },
    { efforts: undefined, own: 'high', chosen: undefined },
  ])('of $efforts with default $own begin with $chosen', ({ efforts, own, chosen }) => {
    expect(defaultEffort({ reasoning_efforts: efforts, default_effort: own })).toBe(chosen);
  });

  // The second high and the unknown extreme are dropped, and high stays ahead of low because
  // nothing is sorted by strength.
  it('stand in the model’s own order, each once', () => {
    const reasoning_efforts = ['high', 'low', 'high', 'extreme'];
    expect(modelEfforts({ reasoning_efforts })).toEqual(['high', 'low']);
  });
});

describe('a style', () => {
  // A telling model name beats the harness, whatever its case or vendor prefix. The harness
  // decides for opal, which also shows that a leading o alone doesn't make a name like o3.
  it.each([
    { model: 'vendor/Claude-Opus', harness: 'codex', style: 'claude' },
    { model: 'gpt-6', harness: 'claude_code', style: 'codex' },
    { model: 'o3', harness: 'claude_code', style: 'codex' },
    { model: 'opal', harness: 'claude_code', style: 'claude' },
    { model: undefined, harness: 'pi', style: 'codex' },
  ])('for $model on $harness is $style', ({ model, harness, style }) => {
    expect(effortStyle(model, harness)).toBe(style);
  });

  it('shows the strongest levels only where they exist, and nothing when none is left', () => {
    const efforts: EffortLevel[] = ['medium', 'ultra', 'high', 'max'];
    // Ultra lands after high although the model lists it earlier. The codex style drops max, the
    // pi harness loses ultra too, and the claude style keeps max instead.
    expect(effortsForStyle(efforts, 'codex', 'codex')).toEqual(['medium', 'high', 'ultra']);
    expect(effortsForStyle(efforts, 'codex', 'pi')).toEqual(['medium', 'high']);
    expect(effortsForStyle(efforts, 'claude', 'codex')).toEqual(['medium', 'high', 'max']);

    // Both levels fall away on pi, so there is no choice. On codex ultra remains, and a single
    // level of this kind is enough.
    expect(hasEffortChoice(['max', 'ultra'], 'codex', 'pi')).toBe(false);
    expect(hasEffortChoice(['max', 'ultra'], 'codex', 'codex')).toBe(true);
  });

  it('has words of its own', () => {
    // The words depend on style and model: low in the codex style is Light for gpt-6 but Low for
    // gemini.
    expect(effortLabel('xhigh', 'claude', 'claude-opus').en).toBe('Extra');
    expect(effortLabel('low', 'codex', 'gpt-6').en).toBe('Light');
    expect(effortLabel('low', 'codex', 'gemini').en).toBe('Low');
  });
});
