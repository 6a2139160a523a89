import { expect, it } from 'vitest';
import { formatMessage, type TextValues } from './text.ts';

it.each<[string, TextValues, string]>([
  ['{n} sessions', { n: 1 }, '1 session'],
  ['{n} sessions', { n: 2 }, '2 sessions'],
  ['Import {np} projects and {ns} sessions?', { np: 1, ns: 3 }, 'Import 1 project and 3 sessions?'],
  ['{n} more files', { n: '1' }, '1 more file'],
  ['{n} egress regions', { n: 1 }, '1 egress region'],
  ['Add {n} repositories', { n: 1 }, 'Add 1 repository'],
  ['{n} matches', { n: 1 }, '1 match'],
  ['Back · {n} needs you', { n: 1 }, 'Back · 1 needs you'],
  ['Latency {ms} ms', { ms: 1 }, 'Latency 1 ms'],
  ['{name} exceeds 5 MB', { name: '1' }, '1 exceeds 5 MB'],
])('fills “%s” with %o', (en, values, text) => {
  expect(formatMessage({ zh: '', en }, 'en', values)).toBe(text);
});
