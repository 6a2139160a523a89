import { describe, expect, it } from 'vitest';
import { formatMessage, type TextTemplate, type TextValues } from '@qd/core/text.ts';
import { buildEnvRows } from './review/index.ts';
import { envStepComplete, summarizeSetupScript } from './setupRules.ts';
import { setupSteps, workText } from './setupView.ts';

const t = (pair: TextTemplate, values?: TextValues) => formatMessage(pair, 'en', values);

it('lists stored values first, then what is missing in the order of the definition', () => {
  const saved = [
    { secret_id: 's1', name: 'OLD', sensitive: true },
    { secret_id: 's2', name: 'LEVEL', sensitive: false },
  ];
  const required = [
    { name: 'TOKEN', scope_hint: 'workspace', suggested_value: 'never shown' },
    { name: 'CURRENCY', sensitive: false, suggested_value: 'EUR' },
  ];
  const { secrets, vars } = buildEnvRows(saved, ['CURRENCY', 'EXTRA', 'OLD', 'TOKEN'], required);
  expect(secrets).toMatchObject([
    { key: 'OLD', saved: true, secretId: 's1' },
    { key: 'TOKEN', value: '', scope: 'workspace', needs: true },
    { key: 'EXTRA', value: '', scope: 'project', needs: true },
  ]);
  expect(vars).toMatchObject([
    { key: 'LEVEL', saved: true },
    { key: 'CURRENCY', value: 'EUR', prefilled: true },
  ]);
});

describe('envStepComplete', () => {
  const row = { id: '1', key: 'A', value: '', saved: false };
  it.each([
    [{ ...row }, false],
    [{ ...row, saved: true }, true],
    [{ ...row, value: 'x' }, true],
    [{ ...row, key: ' ' }, true],
    [{ ...row, key: '1A', value: 'x' }, false],
    [{ ...row, key: 'A-B', value: 'x' }, false],
  ])('of %o is %s', (secret, isComplete) => {
    const form = { setup: '', start: '', secrets: [secret], vars: [] };
    expect(envStepComplete(form, 1)).toBe(isComplete);
    expect(envStepComplete(form, 2)).toBe(true);
  });
});

it.each([
  ['#!/bin/sh\nnpm ci\nset -e\n', { head: 'npm ci', lines: 3 }],
  ['# one\n# two', { head: '# one', lines: 2 }],
  [undefined, { head: '', lines: 0 }],
])('sums up the script %j', (script, summary) => {
  expect(summarizeSetupScript(script)).toEqual(summary);
});

it('names what an upload has left out once', () => {
  const rules = ['node_modules', 'node_modules', 'private_key'];
  const report = { included_files: 1234, excluded: rules.map((rule) => ({ rule })) };
  const project = { project_id: 'p', env_status: 'failed' };
  const state = { project, report, openedMs: 0, run: {}, followUps: [] };
  const flags = { isPutOff: false, isFinishing: false };
  expect(setupSteps({ ...state, ...flags }, t, 'en').map(({ label }) => label)).toEqual([
    'Read the environment draft',
    'Uploaded 1,234 project files (skipped node_modules, sensitive files)',
    'Run the setup script · Failed',
  ]);
});

it.each([
  [{ isWorking: true, startMs: 0 }, 'Working for 3s'],
  [{ isWorking: true }, 'Working'],
  [{ isWorking: false, startMs: 0 }, 'Done'],
  [{ isWorking: false, startMs: 0, endMs: 10 }, 'Worked for 1s'],
])('tells the time of %o', (time, text) => {
  expect(workText(time, 3_000, t)).toBe(text);
});
