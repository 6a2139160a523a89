/*
 * Checks the logic behind the secrets pane without drawing it: reading pasted lines, telling
 * secrets from plain values, the order of service calls when saving, and the label of a project's
 * source. Most cases are tables of input and expected result. Saving runs against a fake service
 * that records the operations it gets, so those tests compare whole sequences.
 */
import type { Project } from '@qd/contracts/project.ts';
import type { SecretMeta } from '@qd/contracts/secret.ts';
import { beforeEach, describe, expect, it } from 'vitest';
import type { SettingsEnv } from '#app/settingsEnv.ts';
import { initI18n } from '#kit/text/language.ts';
import { cpuTimeMs } from '#testing/cpuTime.ts';
import { isSensitive, notePaste, parseEnvPaste } from './envPaste.ts';
import { projectSourceLabel } from './projectSourceLabel.ts';
import { saveSecret } from './saveSecret.ts';

// The expected reasons and labels below are English texts, so the language is set before each
// test.
beforeEach(() => void initI18n({ initial: 'en' }));

describe('parseEnvPaste', () => {
  const valuesOf = (text: string) =>
    Object.fromEntries(parseEnvPaste(text).rows.map(({ name, value }) => [name, value]));
  const issuesOf = (text: string) =>
    parseEnvPaste(text).issues.map(({ line, reason }) => `${line} ${reason}`);

  const badName =
    'Names can use only letters, numbers and underscores, and can’t start with a number';
  // The body has lines that end in "=" on purpose: "ab=" looks like a name without a value, but
  // must not end the key early as the start of another assignment.
  const key = '-----BEGIN KEY-----\nQw==\nab=\n-----END KEY-----';

  it.each([
    { text: "export api_key='abc'", values: { API_KEY: 'abc' }, why: 'a line made for a shell' },
    { text: 'A = b=c # d ', values: { A: 'b=c # d' }, why: 'all after the first "="' },
    { text: `A="b'\nB='`, values: { A: `"b'`, B: "'" }, why: 'quotes that don’t pair' },
    { text: `A="${key}"\r\nB=1`, values: { A: key, B: '1' }, why: 'quotes around several lines' },
    { text: 'A="it’s\nB=1"', values: { A: '"it’s', B: '1"' }, why: 'no value swallows another' },
    { text: 'D="C:\\"\n# "x"', values: { D: 'C:\\' }, why: 'a path that ends in a backslash' },
    { text: `A=${key}\nB=1`, values: { A: key, B: '1' }, why: 'a private key without quotes' },
    { text: `A=${key}\n${key}`, values: { A: `${key}\n${key}` }, why: 'a chain of certificates' },
    { text: `A="b" # c\nB="${key}\n" # d`, values: { A: 'b', B: `${key}\n` }, why: 'remarks' },
    { text: `A="b"c" # "d"`, values: { A: 'b"c' }, why: 'a quote within the value' },
    { text: `${'A'.repeat(64)}=1`, values: { ['A'.repeat(64)]: '1' }, why: 'the longest name' },
  ])('reads $why', ({ text, values }) => {
    // Both checks are needed: the first proves the values, the second that no line was refused on
    // the way.
    expect(valuesOf(text)).toEqual(values);
    expect(issuesOf(text)).toEqual([]);
  });

  it('names the first fault of each line that can’t be saved, and skips comments', () => {
    // The prefix "export" is removed in lower case only, so "EXPORT A" stays a name with a space
    // and is refused. The 65 letters are one more than a name may have.
    const lines = ['# A', ' ', 'word', '1A=1', 'EXPORT A=1', `${'A'.repeat(65)}=1`, 'A=""', 'B='];
    expect(issuesOf(lines.join('\n'))).toEqual([
      '3 Missing =. Use KEY=VALUE',
      `4 ${badName}`,
      `5 ${badName}`,
      `6 ${badName}`,
      '7 A has no value',
      '8 B has no value',
    ]);
    expect(issuesOf('a=1\nB=2\nA=3')).toEqual(['3 A duplicates line 1']);
  });

  it.each([
    ['without a valid name', `1KEY="${key}"`, badName],
    ['without a name', key, 'Missing =. Use KEY=VALUE'],
    ['without its end', 'KEY=-----BEGIN KEY-----\nQw==\nab=', 'Incomplete key'],
    ['that a quote cuts', `KEY="-----BEGIN KEY-----\nab=`, 'Incomplete key'],
  ])('refuses a private key %s as a whole, and names nothing of it', (_, text, reason) => {
    // The extra line proves that the refused key ends where it should and doesn't take the next
    // value with it.
    const { rows, issues } = parseEnvPaste(`${text}\nB=1`);
    expect(rows).toMatchObject([{ name: 'B' }]);
    // One issue with the whole text as its raw part: if the key were split, its inner lines would
    // turn up as issues of their own.
    expect(issues).toEqual([{ line: 1, raw: text, reason }]);
  });

  it('takes the end of a wrapped secret for no name', () => {
    // Mixed case with nothing behind the "=" is what marks this line. A plain "B=" is told that B
    // has no value, which here would repeat part of the secret as a name.
    expect(issuesOf('A=c2VjcmV0\nc2VjcmV0Cg=')).toEqual(['2 Missing =. Use KEY=VALUE']);
  });

  it('reads 5,000 lines with each change', () => {
    // Each line opens a quote that it never closes. The search for the end must stop at the next
    // assignment; running on to the last line each time would take about 12.5 million line checks
    // (5000 × 4999 / 2).
    const text = Array.from({ length: 5000 }, (_, index) => `NAME_${index}="value`).join('\n');
    parseEnvPaste(text);
    expect(cpuTimeMs(() => parseEnvPaste(text))).toBeLessThan(400);
  });
});

it.each([
  { name: 'MONKEY', value: 'a1', sensitive: true },
  { name: 'api_token', value: '123456789', sensitive: true },
  { name: 'DB_PASSWORD', value: '1234', sensitive: true },
  { name: 'MAX_TOKENS', value: '1000', sensitive: false },
  { name: 'API_URL', value: 'a1', sensitive: false },
])('takes $name=$value for a secret: $sensitive', ({ sensitive, ...row }) => {
  // The name matches anywhere and in any case, so MONKEY counts through its KEY. MAX_TOKENS
  // matches too, but 1000 is taken as an amount, while a password of digits stays a secret.
  expect(isSensitive(row)).toBe(sensitive);
});

it('names the secrets in a file that commands would print', () => {
  // Both conditions must hold: STAGE has a common value but no sensitive name, and API_KEY a
  // sensitive name but no common value.
  const note = notePaste('DB_PASSWORD=postgres\nAPI_KEY=sk-live-1\nSTAGE=test\nSHOP_SECRET=1234');
  expect(note?.en).toBe('DB_PASSWORD, SHOP_SECRET: Too common to be hidden in what commands print');
});

describe('saveSecret', () => {
  const scope = { scope: 'project', scope_id: 'p1' } as const;
  // The stored record is a variable, so saving with sensitive false keeps its kind and true asks
  // for a change.
  const stored: SecretMeta = { secret_id: 's1', name: 'A', ...scope, sensitive: false };

  /** Saves over a variable, at a service that answers a write by name with this kind. */
  async function save({ sensitive, answers }: { sensitive: boolean; answers?: boolean }) {
    const calls: string[] = [];
    const call = async (operation: string) => {
      calls.push(operation.replace('secrets.', ''));
      return { ...stored, sensitive: answers };
    };
    // Goes into the same list as the calls, which fixes the moment of the notice and not just that
    // it came.
    const onDeleted = () => calls.push('told');
    const secret = { scope, name: 'A', value: 'x', sensitive, existing: stored, onDeleted };
    await saveSecret(call as SettingsEnv['call'], secret);
    return calls;
  }

  it('replaces a value without a moment in which there is none', async () => {
    expect(await save({ sensitive: false })).toEqual(['RotateSecret']);
    expect(await save({ sensitive: true, answers: true })).toEqual(['PutSecret']);
  });

  it('makes a new record where the service keeps the kind of the old one', async () => {
    // The notice stands before the second write, so the caller knows that the old value is gone
    // even if that write fails.
    const calls = ['PutSecret', 'DeleteSecret', 'told', 'PutSecret'];
    expect(await save({ sensitive: true, answers: false })).toEqual(calls);
  });
});

it.each<{ project: Partial<Project>; folder?: string; label: string }>([
  { project: {}, label: '' },
  { project: { run_location: 'local' }, folder: 'tea', label: '…/tea' },
  { project: { sources: [{ repo_full_name: 'a/b' }, {}, { path: 'c' }] }, label: 'a/b, c' },
  { project: { local_origin: 'new' }, label: '~/Tolvenar/Shop' },
  {
    project: { local_origin: 'github', local_source_url: 'https://host/a/tea.GIT/?x=/y' },
    label: '~/Tolvenar/tea',
  },
  { project: { local_origin: 'github' }, label: 'Local folder' },
  { project: { local_origin: 'folder', local_display_name: 'tea' }, label: 'Local folder · tea' },
  { project: { run_location: 'local' }, label: 'Local folder' },
])('calls the source of a project "$label"', ({ project, folder, label }) => {
  // Each case is laid over the same base project, whose name "Shop" shows up only for the origin
  // "new".
  expect(projectSourceLabel({ project_id: 'p1', name: 'Shop', ...project }, folder)).toBe(label);
});
