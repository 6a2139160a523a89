import type { DefaultChoice } from '@qd/contracts/models.ts';
import { expect, it } from 'vitest';
import { changedPrefs, withPrefs, withSuggestion, type ChoiceState } from './choiceState.ts';

const start: ChoiceState = {
  choice: { harness: 'claude_code', source: 'gateway_issued' },
  hasPrefs: false,
  isSettled: false,
  isPicked: false,
};
const suggestion: DefaultChoice = {
  model: 'opus',
  credential_source: 'user_subscription',
  subscription_provider: 'claude',
  source_ref: 'sa_1',
};
const suggested = {
  harness: 'claude_code',
  model: 'opus',
  source: 'user_subscription',
  provider: 'claude',
  ref: 'sa_1',
};

it.each([
  { why: 'a new user gets what the service suggests', prefs: {}, choice: suggested },
  {
    why: 'an effort alone goes with the suggestion',
    prefs: { effort: 'high' },
    choice: { ...suggested, effort: 'high' },
  },
  {
    why: 'a remembered model wins, on the source that was known',
    prefs: { model: { harness: 'codex', model: 'gpt' } },
    choice: { harness: 'codex', model: 'gpt', source: 'gateway_issued' },
  },
  {
    why: 'an agent alone runs what is suggested for it',
    prefs: { model: { harness: 'claude_code' } },
    choice: suggested,
  },
  {
    why: 'an agent alone goes on with the model of its last task',
    state: { ...start, choice: { ...start.choice, model: 'haiku' } },
    prefs: { model: { harness: 'claude_code' } },
    choice: { ...start.choice, model: 'haiku' },
  },
  {
    why: 'no suggestion takes the place of a remembered agent',
    prefs: { model: { harness: 'codex' } },
    given: { ...suggestion, harness: 'claude_code' },
    choice: { harness: 'codex' },
  },
  {
    why: 'what the user has just picked stays',
    state: { ...start, isPicked: true },
    prefs: { model: { harness: 'codex' } },
    choice: start.choice,
  },
] as const)('$why', ({ state = start, prefs, given = suggestion, choice }) => {
  const known = withPrefs(state, prefs);
  const settled = known.isSettled ? known : withSuggestion(known, given);
  expect(settled).toMatchObject({ hasPrefs: true, isSettled: true });
  expect(settled.choice).toEqual(choice);
});

it('remembers what a pick has changed, and forgets what it has taken away', () => {
  const before = {
    harness: 'codex',
    model: 'gpt',
    effort: 'high',
    source: 'gateway_issued',
  } as const;
  expect(changedPrefs(before, { ...before, effort: 'low' })).toEqual({ effort: 'low' });
  expect(changedPrefs(before, { ...before, model: 'o4' })).toEqual({
    model: { harness: 'codex', model: 'o4' },
    source: { source: 'gateway_issued' },
  });
  expect(changedPrefs(before, { harness: 'claude_code' })).toEqual({
    model: { harness: 'claude_code' },
    effort: undefined,
    source: undefined,
  });
});
