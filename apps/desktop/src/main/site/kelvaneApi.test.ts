/*
 * Checks how reads and operations of the service deal with tokens, refusals and odd answers. A
 * fake fetch hands out the queued answers in order, and a fake token function shows by its value
 * whether a fresh one was asked for. Reads throw on failure, while operations turn it into a
 * result.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { createKelvaneGet, createKelvanePost, KelvaneHttpError } from './kelvaneApi.ts';

const json = (body: unknown, status = 200) => Response.json(body, { status });

let answers: (Response | Error)[];
let isSignedIn: boolean;
beforeEach(() => {
  answers = [];
  isSignedIn = true;
});

/**
 * A queued Error stands for a request that got no answer and is thrown; a Response is returned
 * whatever its status.
 */
const fetch = vi.fn(async (_url: string | URL, _options?: RequestInit) => {
  const answer = answers.shift()!;
  if (answer instanceof Error) throw answer;
  return answer;
});
const api = {
  apiBase: 'https://api.test',
  fetch,
  // 'old' goes with the first attempt and 'fresh' with the forced second one, so the authorization
  // header tells them apart.
  token: async (isForced: boolean) => (isSignedIn ? (isForced ? 'fresh' : 'old') : null),
};
const get = createKelvaneGet(api);
const post = createKelvanePost(api);
const create = () => post('session.CreateAttachmentUpload', { session_id: 's1', size: 1 });

it('reads with a fresh token when the service refuses the first', async () => {
  answers = [json({}, 401), json({ geos: [] })];
  expect(await get('/v1/geos')).toEqual({ geos: [] });
  const calls = fetch.mock.calls.map(([url, options]) => [
    url,
    new Headers(options?.headers).get('authorization'),
  ]);
  expect(calls).toEqual([
    ['https://api.test/v1/geos', 'Bearer old'],
    ['https://api.test/v1/geos', 'Bearer fresh'],
  ]);
});

// The second 401 is final: there is no third attempt. Without a token the read fails before any
// request.
it('fails a read that the service refuses twice, or that nobody is signed in for', async () => {
  answers = [json({}, 401), json({}, 401)];
  await expect(get('/v1/geos')).rejects.toEqual(new KelvaneHttpError(401));
  isSignedIn = false;
  await expect(get('/v1/geos')).rejects.toThrow('未登录');
});

it('repeats an operation under the same idempotency key', async () => {
  answers = [json({}, 401), json({ upload_id: 'u1' })];
  expect(await create()).toEqual({ ok: true, data: { upload_id: 'u1' } });
  const [first, second] = fetch.mock.calls.map(([, options]) => new Headers(options?.headers));
  // 36 characters of hex digits and hyphens, the form of a UUID. It is drawn once per operation,
  // before the first attempt, so both carry it.
  expect(first!.get('idempotency-key')).toMatch(/^[0-9a-f-]{36}$/);
  expect(second!.get('idempotency-key')).toBe(first!.get('idempotency-key'));
});

// An array passes as data because it is an object. An empty text or a bare 7 is no usable answer,
// so a status of 200 is reported as 500, with the body if there is one. Status 0 means that no
// answer came.
it.each([
  { answer: json([]), result: { ok: true, data: [] } },
  { answer: new Response(''), result: { ok: false, failure: { httpStatus: 500 } } },
  { answer: json(7), result: { ok: false, failure: { httpStatus: 500, body: 7 } } },
  {
    answer: json({ code: 'CONFLICT' }, 409),
    result: { ok: false, failure: { httpStatus: 409, body: { code: 'CONFLICT' } } },
  },
  { answer: new TypeError('fetch failed'), result: { ok: false, failure: { httpStatus: 0 } } },
])('answers an operation with $result', async ({ answer, result }) => {
  answers = [answer];
  expect(await create()).toEqual(result);
});

// The failure has the shape of a real 401, so callers need no separate case.
it('answers an operation without a sign-in as the service would, and sends nothing', async () => {
  isSignedIn = false;
  expect(await create()).toEqual({
    ok: false,
    failure: { httpStatus: 401, body: { code: 'UNAUTHENTICATED', message: '请先登录' } },
  });
  expect(fetch).not.toHaveBeenCalled();
});
