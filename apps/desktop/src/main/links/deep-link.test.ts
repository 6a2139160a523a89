/*
 * Shows which addresses open something in the app and what is read out of them. Session links and
 * connector callbacks go through `parseDeepLink`, which gives null for a link of no use, whereas a
 * damaged detail is left out or replaced. The last two tests cover the choice of schemes and the
 * search of a command line.
 */
import { describe, expect, it } from 'vitest';
import { deepLinkSchemes, isDeepLink, parseDeepLink } from './deep-link.ts';

/**
 * Exactly the longest session ID allowed; one more letter makes the link invalid below.
 */
const longest = 'a'.repeat(128);

describe('a session link', () => {
  it.each([
    ['tolvenar://session/abc_123?seq=42', { sessionId: 'abc_123', seq: 42 }],
    ['tolvenar-cloud://session/abc', { sessionId: 'abc' }],
    ['TOLVENAR://session/abc', { sessionId: 'abc' }],
    [`tolvenar://session/${longest}`, { sessionId: longest }],
  ])('%s opens the session', (link, session) => {
    expect(parseDeepLink(link)).toEqual({ kind: 'session', ...session });
  });

  // A bad position does not spoil the link. An empty one becomes 0 as a number and is dropped like
  // 0 itself.
  it.each(['0', '-3', '1.5', 'x', ''])('leaves out the position "%s"', (seq) => {
    expect(parseDeepLink(`tolvenar://session/abc?seq=${seq}`)).not.toHaveProperty('seq');
  });

  it.each([
    `tolvenar://session/${longest}a`,
    'tolvenar://session/',
    'tolvenar://session/a/b',
    'tolvenar://session/a.b',
    'tolvenar://project/abc',
    'tolvenar-beta://session/abc',
    'https://session/abc',
    'session/abc',
  ])('%s is none', (link) => {
    expect(parseDeepLink(link)).toBeNull();
  });
});

// A `finish` of 1025 characters is one over the limit and is left out, while the status stays
// pending. The reason `no way` contains a space, so it turns into `internal`.
describe('a connector callback', () => {
  it.each([
    ['github/callback?status=connected', { provider: 'github', status: 'connected' }],
    [
      'connector/callback?connector=notion&status=pending&finish=xyz',
      { provider: 'notion', status: 'pending', finish: 'xyz' },
    ],
    [
      `gmail/callback?status=pending&finish=${'x'.repeat(1025)}`,
      { provider: 'gmail', status: 'pending' },
    ],
    [
      'gmail/callback?status=error&reason=access_denied',
      { provider: 'gmail', status: 'error', reason: 'access_denied' },
    ],
    [
      'gmail/callback?status=error&reason=no%20way',
      { provider: 'gmail', status: 'error', reason: 'internal' },
    ],
    ['gmail/callback', { provider: 'gmail', status: 'error', reason: 'invalid_callback' }],
  ])('%s reaches the page', (rest, callback) => {
    expect(parseDeepLink(`tolvenar://oauth/${rest}`)).toEqual({
      kind: 'connector-callback',
      callback,
    });
  });

  // The first path is not a known one, and the second lacks the `connector` parameter. Both leave
  // the provider empty, so there is nobody to report a result for.
  it.each(['notion/callback?status=connected', 'connector/callback?status=connected'])(
    '%s names no connector',
    (rest) => {
      expect(parseDeepLink(`tolvenar://oauth/${rest}`)).toBeNull();
    },
  );
});

it('gives a beta its own scheme and leaves it the main ones’ links', () => {
  const beta = deepLinkSchemes('beta');
  // The schemes must be passed in, as the default list holds the main ones.
  expect(parseDeepLink('tolvenar-beta://session/abc', beta)).not.toBeNull();
  expect(parseDeepLink('tolvenar://session/abc', beta)).toBeNull();
});

it('finds a link among the arguments of a command line', () => {
  const args = ['/opt/app', '--flag', 'TOLVENAR://session/a', 'tolvenar://session/b'];
  // `isDeepLink` compares the raw text, so the capitalised argument is passed over, although
  // `parseDeepLink` would accept it.
  expect(args.find((arg) => isDeepLink(arg))).toBe('tolvenar://session/b');
});
