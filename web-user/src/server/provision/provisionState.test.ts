/*
 * Checks provisionState against a table of environments, each with the one flag and the step
 * states that it should give, and then the hint of a failed setup. The language is set to English
 * first because the hints are translated during the call.
 */
import type { Environment } from '@qd/contracts/workspace.ts';
import { beforeEach, expect, it } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { provisionState } from './provisionState.ts';

beforeEach(() => void initI18n({ initial: 'en' }));

const resume = { kind: 'resume' };
const provision = { kind: 'provision' };

// The steps are those for machine, init and ready, in this order. A row without a flag expects
// none to be set. The last two rows differ in whether the pending operation counts: it does for a
// deleted server, but a running one stays ready.
it.each<{ env: Environment | null; flag?: string; steps: string }>([
  { env: null, flag: 'needsProvision', steps: 'pending pending pending' },
  { env: { state: 'running' }, flag: 'ready', steps: 'done done done' },
  { env: { state: 'failed' }, flag: 'failed', steps: 'failed pending pending' },
  { env: { state: 'provisioning' }, steps: 'active active pending' },
  {
    env: { state: 'provisioning', provision_phase: 'creating_instance' },
    steps: 'active pending pending',
  },
  {
    env: { state: 'replacing', provision_phase: 'initializing' },
    flag: 'restoring',
    steps: 'done active pending',
  },
  { env: { state: 'retained' }, flag: 'restoring', steps: 'done done pending' },
  {
    env: { state: 'retained', pending_operation: resume },
    flag: 'restoring',
    steps: 'active active pending',
  },
  { env: { state: 'deleted', pending_operation: provision }, steps: 'active active pending' },
  { env: { state: 'running', pending_operation: resume }, flag: 'ready', steps: 'done done done' },
])('reads $env as $flag: $steps', ({ env, flag, steps }) => {
  const { steps: shown, ...flags } = provisionState(env);
  // Compares the whole list of set flags, so a second flag fails the row just as a missing one
  // does.
  expect(Object.entries(flags).filter(([, isSet]) => isSet)).toEqual(flag ? [[flag, true]] : []);
  // The paid step is done in each row, so it is put in front here.
  expect(shown.map(({ state }) => state).join(' ')).toBe(`done ${steps}`);
});

it('tells why the setup failed', () => {
  // Index 1 is the machine step, which comes after the paid one.
  const hintOf = (env: Environment) => provisionState(env).steps[1]?.hint;
  expect(hintOf({ state: 'failed', failure_reason: 'No capacity' })).toBe('No capacity');
  expect(hintOf({ state: 'failed' })).toMatch(/^Setup failed\. Your workspace/);
});
