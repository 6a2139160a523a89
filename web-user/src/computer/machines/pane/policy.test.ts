/*
 * Pins down the rules for what a machine may do: the defaults, the checks on new variables and
 * folders, and how an answer is merged into the policy. The last test drives the editor with a
 * fake send whose answers are released by hand, so that two changes overlap in a known order.
 */
import type { Machine, MachinePolicy } from '@qd/contracts/machine.ts';
import { expect, it } from 'vitest';
import { createPolicyEditor } from './createPolicyEditor.ts';
import { envProblem, mergePolicyAnswer, policyView, rootProblem } from './policyRules.ts';

it.each([
  ['desktop', undefined, false],
  ['server', undefined, true],
  ['desktop', true, true],
])('lets agents work on a %s that says %s: %s', (kind, exec_enabled, isOn) => {
  const machine: Machine = { machine_id: 'm', name: 'm', status: 'online', kind, exec_enabled };
  expect(policyView(machine).exec_enabled).toBe(isOn);
});

// The inherited name "constructor" is accepted, because only the own keys of the known variables
// count. "GHP_abc" is refused under a harmless name, since the prefix check ignores case.
it.each([
  ['API_KEY', '${VAULT_KEY}', undefined],
  ['MAX_TOKENS', '1000', undefined],
  ['API_KEY', '${VAULT_KEY}x', 'Use a ${VAR} reference instead of a plaintext secret.'],
  ['MODE', 'GHP_abc', 'Use a ${VAR} reference instead of a plaintext secret.'],
  ['PATH', '/bin', 'This variable exists. Remove it before adding it again.'],
  ['1ST', 'x', 'Enter a valid variable name and value.'],
  ['MODE', '', 'Enter a valid variable name and value.'],
  ['constructor', 'x', undefined],
])('takes %s=%s: %s', (name, value, problem) => {
  expect(envProblem({ name, value }, { PATH: '/usr/bin' })?.en).toBe(problem);
});

it('takes only whole paths that are new', () => {
  const problems = ['~/a', 'a', '/known'].map((path) => rootProblem(path, ['/known'])?.en);
  expect(problems).toEqual([
    undefined,
    'Enter a full folder path.',
    'This folder is already included.',
  ]);
});

// An unknown scope leaves the expected one. A null cap is a valid answer and replaces "auto". The
// array for env_overrides is dropped, and as nothing was expected there, the field stays absent.
it('believes the program where its answer makes sense', () => {
  const expected: MachinePolicy = { exec_scope: 'custom', permission_cap: 'auto' };
  const answer = {
    exec_scope: 'moon',
    permission_cap: null,
    exec_roots: ['/a'],
    env_overrides: [],
  };
  expect(mergePolicyAnswer(expected, answer)).toEqual({
    exec_scope: 'custom',
    permission_cap: null,
    exec_roots: ['/a'],
  });
  expect(mergePolicyAnswer(expected, null)).toBe(expected);
});

it('stores quick changes one after the other, so that none undoes another', async () => {
  const sent: MachinePolicy[] = [];
  const answers: (() => void)[] = [];
  const editor = createPolicyEditor({
    async send(fields) {
      sent.push(fields);
      await new Promise<void>((resolve) => {
        answers.push(resolve);
      });
      // Refuses just the change that ends in "b".
      if (fields.secret_allowlist?.at(-1) === 'b') throw new Error('CANCELLED: no');
      return fields;
    },
    onSaved: () => {},
  });
  editor.setStored({ secret_allowlist: ['a'] });
  const add = (id: string) =>
    editor.save(({ secret_allowlist = [] }) => ({ secret_allowlist: [...secret_allowlist, id] }));
  const shown = () => editor.getState().policy?.secret_allowlist;
  const answerNext = async () => {
    // Gives a queued send a turn to register its resolver; with none there, the optional call
    // would do nothing and the save would stay pending.
    await Promise.resolve();
    answers.shift()?.();
  };

  // The catch is attached at once, so the rejection is handled whenever it comes.
  const refused = add('b').catch(() => 'refused');
  const saved = add('c');
  expect(shown()).toEqual(['a', 'b', 'c']);
  await answerNext();
  expect(await refused).toBe('refused');
  expect(shown()).toEqual(['a', 'c']);
  await answerNext();
  await saved;
  expect(shown()).toEqual(['a', 'c']);
  // The second request was built after the first was refused: it holds "a" and "c", though "a, b,
  // c" was on show when it was made.
  expect(sent).toEqual([{ secret_allowlist: ['a', 'b'] }, { secret_allowlist: ['a', 'c'] }]);
});
