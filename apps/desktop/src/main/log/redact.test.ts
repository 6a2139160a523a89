import { describe, expect, it } from 'vitest';
import { createKeyHider, scrubLog, scrubLogLine } from './redact.ts';

// Put together here, so that no scanner takes the examples for real secrets.
const key = 'PRIVATE KEY';
const random = 'aB3'.repeat(12);
const jwt = `eyJ${random}.${random}.${random}`;

describe('takes the secret out of', () => {
  it.each([
    [`a -----BEGIN RSA ${key}-----\nabc\n-----END RSA ${key}----- b`, 'a *** b'],
    [`a -----BEGIN PGP ${key} BLOCK-----\nabc`, 'a ***'],
    ['PUT https://store.test/a/b?X-Sig=1&y=2 failed', 'PUT https://store.test/a/b?*** failed'],
    ['git clone https://me:p@ss@code.test/a.git', 'git clone https://me:***@code.test/a.git'],
    ['http://localhost:80/a to b@c.test', 'http://localhost:80/a to b@c.test'],
    ['cookie: a=1; b=2\nnext', 'cookie: ***\nnext'],
    ['{"Set-Cookie":"a=1; b=2","x":1}', '{"Set-Cookie":"***","x":1}'],
    ['Authorization: Digest user="a"', 'Authorization: ***"a"'],
    ['{"authorization":"Custom a b","x":1}', '{"authorization":"***","x":1}'],
    ['aws_secret_access_key = abc/def, next', 'aws_secret_access_key = ***, next'],
    ["{ client_secret: 'abc' }", "{ client_secret: '*** }"],
    ['sent Bearer abc.def~1= to', 'sent Bearer *** to'],
    [`got ${jwt}, then`, 'got ***, then'],
    [`cut ${jwt.slice(0, 20)}`, 'cut ***'],
    ['refresh_token=abc&grant_type=x', 'refresh_token=***&grant_type=x'],
    ['{"access_token":"abc","expires_in":5}', '{"access_token":"***","expires_in":5}'],
    [String.raw`"{\"password\":\"abc\"}"`, String.raw`"{\"password\":\"***"}"`],
    [`key sk-${random} used`, 'key sk-*** used'],
    [`ghp_${random} github_pat_${random}_1`, '*** ***'],
    [`${'AKIA'}${'A1'.repeat(8)}, ${'xoxb'}-${'1'.repeat(12)}`, '***, ***'],
    [`${'AIza'}${'a-'.repeat(17)}b`, '***'],
    ['open /Users/anna.b/code/a.ts', 'open ~/code/a.ts'],
    ['file:///Users/anna/a.ts:3', 'file://~/a.ts:3'],
    [String.raw`C:\Users\anna\a and "D:\\Users\\bob\\b"`, String.raw`~\a and "~\\b"`],
  ])('%j', (text, scrubbed) => {
    expect(scrubLog(text)).toBe(scrubbed);
    expect(scrubLog(scrubbed)).toBe(scrubbed);
  });
});

it.each([
  'https://docs.test/Users/anna/page',
  '/Users/Shared/a',
  String.raw`C:\Users\Public\a`,
  'risk-free-and-very-long-words',
  '[site] api.test reason=probe probes=primary=ok country=-',
])('leaves "%s" alone', (text) => {
  expect(scrubLog(text)).toBe(text);
});

it('scrubs before it cuts, so that no half of a secret passes', () => {
  const text = `${'x'.repeat(1990)} ${jwt}`;
  expect(scrubLogLine(text)).toBe(`${'x'.repeat(1990)} ***`);
  expect(scrubLogLine('x'.repeat(5000))).toBe(`${'x'.repeat(2000)}…`);
});

it('hides a private key that comes line by line', () => {
  const lines = ['a', `-----BEGIN ${key}-----`, 'abc', 'def', `-----END ${key}-----`, 'b'];
  expect(lines.map(createKeyHider())).toEqual(['a', '***', null, null, null, 'b']);
});
