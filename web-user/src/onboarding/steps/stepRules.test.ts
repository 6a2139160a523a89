/*
 * Pins down which first steps are shown for which needs, when a step may be forced by the address,
 * and what counts as a model source of the user's own.
 */
import type { ModelConfig } from '@qd/contracts/models.ts';
import { expect, it } from 'vitest';
import { forcedStep } from './forcedStep.ts';
import { chooseOnboardingSteps, isModelConfigured, type OnboardingStep } from './stepRules.ts';

/**
 * Needs every step, so a row below names only what differs.
 */
const newUser = { plusOn: false, modelConfigured: false, hasCandidates: true };

// Only `env` shows unforced, so `model` stays out of the first row although it is needed.
it.each<[string, Partial<typeof newUser>, OnboardingStep | undefined, OnboardingStep[]]>([
  ['only the welcome by itself', {}, undefined, ['env']],
  ['nothing with a plan', { plusOn: true }, undefined, []],
  ['a forced step before it', {}, 'import', ['import', 'env']],
  ['a forced step that nobody needs', { plusOn: true, modelConfigured: true }, 'model', ['model']],
  ['no import without sessions', { plusOn: true, hasCandidates: false }, 'import', []],
])('shows %s', (_case, needs, forced, steps) => {
  expect(chooseOnboardingSteps({ ...newUser, ...needs }, forced)).toEqual(steps);
});

it('takes a step from the address only in a build for developers', () => {
  const search = '?onboarding=model';
  expect(forcedStep({ search })).toBeUndefined();
  expect(forcedStep({ release: false, search })).toBe('model');
  // Objects inherit `toString`, so a bare property lookup would take it for a step.
  expect(forcedStep({ release: false, search: '?onboarding=toString' })).toBeUndefined();
});

it('counts the user’s own sources, not the key of the plan', () => {
  const key = (fields: object) => ({ byoks: [{ byok_id: 'k1', ...fields }] }) as ModelConfig;
  expect(isModelConfigured(key({ managed_by: 'system' }))).toBe(false);
  expect(isModelConfigured(key({}))).toBe(true);
});
