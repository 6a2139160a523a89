import { ApiError, NetworkError, toApiError } from '@qd/core/api/errors.ts';
import { formatMessage } from '@qd/core/text.ts';
import { describe, expect, it } from 'vitest';
import { classifyError } from './errorCatalog.ts';
import { firstErrorLine, noticeFromError, noticeKey, type ErrorNotice } from './errorNotice.ts';

/** The kind and the hint as the user reads it in English. */
function shown(notice: Partial<ErrorNotice>): [string, string] {
  const { kind, hint } = classifyError({ message: '', ...notice });
  const words = hint.map(({ text, code }) => {
    const word = typeof text === 'string' ? text : formatMessage(text, 'en');
    return code ? `\`${word}\`` : word;
  });
  return [kind, words.join('')];
}

describe('classifyError', () => {
  it.each<[Partial<ErrorNotice>, string, string | RegExp]>([
    [{ source: 'preview', status: 503, target: 'x:1' }, 'preview', /^`x:1` isn’t responding/],
    [{ source: 'preview' }, 'preview', /^`localhost` isn’t/],
    [{ status: 401, message: 'TypeError: Failed to fetch' }, 'offline', /^We’ll retry/],
    [{ code: 'offline', hasUnsent: true }, 'offline', /^We’ll reconnect .* wait for you/],
    [{ status: 401 }, 'auth', /^Sign in again/],
    [{ status: 402 }, 'balance', /^Top up/],
    [{ status: 402, code: 'PLAN_REQUIRED' }, 'plan', /billed monthly\.$/],
    [{ code: 'INSUFFICIENT_QUOTA', status: 403 }, 'balance', /^Top up/],
    [{ code: 'x', message: 'insufficient balance', status: 403 }, 'forbidden', /can’t do that/],
    [{ status: 403, target: 'repo' }, 'forbidden', /can’t access repo\./],
    [{ status: 413, target: 'a.zip' }, 'large', /^`a\.zip` is over 20 MB/],
    [{ status: 413 }, 'large', /^This file is over/],
    [{ status: 504 }, 'timeout', /didn’t respond in time/],
    [{ status: 500, message: 'Gateway time-out' }, 'server', /Tolvenar returned 500/],
    [{ status: 500, message: 'read timed out' }, 'timeout', /didn’t respond in time/],
    [{ status: 503 }, 'server', /Tolvenar returned 503/],
    [{ message: 'Error : no room\n  at x' }, 'other', 'no room'],
    [{ message: ' ' }, 'other', /^Please retry/],
  ])('takes %j for %s', (notice, kind, hint) => {
    expect(shown(notice)).toEqual([kind, expect.stringMatching(hint)]);
  });

  it('waits as long as the service asks before it tries again, or 15 seconds', () => {
    const waits = [{ retryAfter: 4 }, { retryAfter: 0 }, {}].map(
      (fields) => classifyError({ status: 429, message: '', ...fields }).count,
    );
    expect(waits).toEqual([4, 15, 15]);
  });
});

it('cuts the first line of a message after 90 characters, and none in half', () => {
  expect(firstErrorLine('x'.repeat(90))).toBe('x'.repeat(90));
  expect(firstErrorLine(`${'x'.repeat(87)}😀${'x'.repeat(9)}`)).toBe(`${'x'.repeat(87)}…`);
});

describe('noticeFromError', () => {
  it('carries what the service said beside the caller’s own words', () => {
    const body = { code: 'RATE_LIMITED', message: 'slow', request_id: 'r1' };
    expect(noticeFromError('send', toApiError(429, body, 7), 'Slow down')).toEqual({
      source: 'send',
      status: 429,
      code: 'RATE_LIMITED',
      message: 'Slow down',
      rid: 'r1',
      retryAfter: 7,
    });
    expect(noticeFromError('send', new ApiError('X', '', 0), 'Odd')).toEqual({
      source: 'send',
      code: 'X',
      message: 'Odd',
    });
  });

  it('knows a lost connection, whatever the caller says about it', () => {
    const notice = noticeFromError('send', new NetworkError(), '网络连接失败');
    expect(classifyError(notice).kind).toBe('offline');
  });
});

it('takes failures for the same that read the same', () => {
  const notice: ErrorNotice = { source: 'send', status: 500, message: 'Error: full\nat a' };
  expect(noticeKey(notice)).toBe('send|500|||full');
  expect(noticeKey({ ...notice, rid: 'r2', message: 'full\nat b' })).toBe(noticeKey(notice));
  expect(noticeKey({ ...notice, key: 'disk' })).toBe('disk');
});
