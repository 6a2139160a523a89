/*
 * Drives a running local service over real connections: sign-in, malformed and oversized bodies,
 * repeated answers, other origins and the fault switches. One service and one client serve all the
 * cases, so sessions and log lines pile up from one to the next; only the switches are reset after
 * each. Some expectations therefore depend on the order of the cases.
 */
import http from 'node:http';
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

const log = vi.fn();
let service: LocalService;
let client: TestClient;

beforeAll(async () => {
  service = await startLocalService({ log });
  client = await createTestClient(service);
});
afterEach(() => service.switches.reset());
afterAll(() => service.close());

/**
 * With manual redirects, a redirect would show up as its own status instead of being followed.
 */
const get = (path: string, headers: Record<string, string> = {}) =>
  fetch(service.url + path, { headers, redirect: 'manual' });
/**
 * A function, because the client doesn't exist until beforeAll has run.
 */
const signedIn = () => ({ authorization: `Bearer ${client.token}` });

it('asks for a sign-in, in the language of the caller', async () => {
  const answers = ['zh-CN', 'en'].map(async (language) => {
    const answer = await get('/v1/me', { 'accept-language': language });
    return [answer.status, await answer.json()];
  });

  expect(await Promise.all(answers)).toMatchObject([
    [401, { code: 'UNAUTHENTICATED', message: '登录已失效，请重新登录' }],
    [
      401,
      {
        code: 'UNAUTHENTICATED',
        message: 'Your sign-in is no longer valid. Please sign in again.',
      },
    ],
  ]);
});

it('answers every address below /api, too', async () => {
  const answer = await get('/api/v1/me', signedIn());
  expect(await answer.json()).toMatchObject({ user_id: client.userId });
});

it('reports an operation that is not built, once and by its id', async () => {
  await expect(client.call('billing.SetAutoRenew')).rejects.toMatchObject({ status: 404 });
  await expect(client.call('billing.SetAutoRenew')).rejects.toMatchObject({
    body: { code: 'NOT_FOUND' },
  });
  // Compares everything logged since the start, so no earlier case may cause a log line. Two calls
  // leave one line because the API remembers which ids it has reported.
  expect(log.mock.calls).toEqual([['not built: billing.SetAutoRenew']]);
});

it('answers a malformed body or address as the caller’s mistake', async () => {
  const headers = signedIn();
  // The first body can't be parsed. The other two are valid JSON, but not an object that could
  // hold named parameters. The address below ends in an incomplete percent escape, which fails
  // when the path field is decoded.
  const bodies = ['{', '[1]', 'null'].map((body) =>
    fetch(`${service.url}/v1/sessions`, { method: 'POST', headers, body }),
  );
  const answers = await Promise.all([...bodies, get('/v1/sessions/%E0%A4%A', headers)]);
  expect(answers.map(({ status }) => status)).toEqual([400, 400, 400, 400]);
});

it('refuses what nobody can have meant, before it reads or keeps all of it', async () => {
  // fetch insists on duplex "half" as soon as the body is a stream.
  const send = (body: RequestInit['body']) =>
    fetch(`${service.url}/v1/sessions`, {
      method: 'POST',
      headers: signedIn(),
      body,
      ...(body instanceof ReadableStream && { duplex: 'half' }),
    });
  // Well-formed JSON of only some 18 kB: it is the nesting that stands out, not the size.
  const deep = `${'['.repeat(9_000)}${']'.repeat(9_000)}`;
  expect((await send(`{"harness":${deep}}`)).status).toBe(400);

  // Byte 32 is a space, which JSON allows before a value, so the content alone gives a parser no
  // early reason to stop.
  const megabyte = new Uint8Array(1024 * 1024).fill(32);
  let sent = 0;
  // A stream has no length to announce, unlike the Blob below, so the service can only notice the
  // excess while reading. It closes after 64 chunks, so that the test would end even if everything
  // were read.
  const endless = new ReadableStream({
    pull(controller) {
      sent += 1;
      if (sent > 64) controller.close();
      else controller.enqueue(megabyte);
    },
  });
  for (const body of [new Blob(Array(64).fill(megabyte)), endless]) {
    expect(await (await send(body)).json()).toMatchObject({
      details: { reason: 'body_too_large' },
    });
  }
});

it('repeats the answer of a key, though never an error', async () => {
  const headers = { 'idempotency-key': 'create-1' };
  // With no times given, the fault spoils one call. The next two use the same key and succeed,
  // which shows that the 503 was not kept as the answer.
  service.switches.fail({ target: 'session.CreateSession', code: 'UPSTREAM_UNAVAILABLE' });

  await expect(client.call('session.CreateSession', {}, headers)).rejects.toMatchObject({
    status: 503,
  });
  const first = await client.call('session.CreateSession', {}, headers);
  const again = await client.call('session.CreateSession', {}, headers);

  expect(again).toEqual(first);
  const { sessions } = await client.call('session.ListRecentSessions');
  // The array must match in length, too: exactly one session exists, so neither the failed call
  // nor the repeated one added any. A case placed earlier that creates a session would break this.
  expect(sessions).toMatchObject([{ ...first, client_request_id: 'create-1', standalone: true }]);
});

describe('pages on another origin', () => {
  // "null" is the text that browsers send for an origin they won't name, such as a sandboxed
  // frame.
  it.each([
    ['app://bundle', 200],
    ['https://bundle.invalid', 200],
    // A development server, which may show anything.
    ['http://127.0.0.1:3000', 403],
    ['http://localhost:5173', 403],
    ['https://elsewhere.example', 403],
    ['null', 403],
  ])('%s gets %i', async (origin, status) => {
    const answer = await get('/healthz', { origin });
    expect(answer.status).toBe(status);
    // An admitted origin is echoed by name; a refused one gets no such header at all.
    expect(answer.headers.get('access-control-allow-origin')).toBe(status === 200 ? origin : null);
  });

  it('is no hindrance to the interface that a server shows at the address that it calls', async () => {
    const host = 'localhost:4173';
    const { status } = await new Promise<{ status?: number }>((resolve, reject) => {
      // Host and origin name the same address here, so the page counts as the service's own. The
      // localhost origin in the table above is refused because its requests go to a different
      // host.
      http
        .get(`${service.url}/healthz`, { headers: { host, origin: `http://${host}` } })
        .on('response', ({ statusCode }) => resolve({ status: statusCode }))
        .on('error', reject);
    });
    expect(status).toBe(200);
  });

  it('may send what the client core sends and read how long to wait', async () => {
    // A browser sends this preflight by itself before the real POST and without the token, so it
    // has to be answered without a sign-in.
    const answer = await fetch(`${service.url}/v1/sessions`, {
      method: 'OPTIONS',
      headers: { origin: 'https://bundle.invalid', 'access-control-request-method': 'POST' },
    });
    expect(answer.status).toBe(204);
    expect(answer.headers.get('access-control-allow-headers')).toBe(
      'authorization, content-type, idempotency-key, accept-language',
    );
    // Scripts on another origin can read this header only if it is exposed.
    expect(answer.headers.get('access-control-expose-headers')).toBe('Retry-After');
  });
});

describe('switches', () => {
  it('spoil as many answers as asked for', async () => {
    const fault = { target: 'account.GetMe', times: 2, status: 429, body: 'later', retry_after: 7 };
    // As a test in another process does it.
    await fetch(`${service.url}/dev/v1/switches/fail`, {
      method: 'POST',
      body: JSON.stringify(fault),
    });
    const answers = [];
    // One after the other, so that it is certain which answers are spoiled: times is 2, hence the
    // first two get 429 and the third gets through.
    for (let turn = 0; turn < 3; turn += 1) answers.push(await get('/v1/me', signedIn()));

    expect(answers.map(({ status }) => status)).toEqual([429, 429, 200]);
    expect(answers[0]?.headers.get('retry-after')).toBe('7');
    expect(await answers[0]?.text()).toBe('later');
  });

  it('lose an answer whose call has taken effect', async () => {
    const headers = { 'idempotency-key': 'create-2' };
    // The session is created before the connection breaks. The client sees only a network failure
    // and asks again with the same key to learn the id.
    service.switches.fail({ target: 'session.CreateSession', cut: 'after' });
    await expect(client.call('session.CreateSession', {}, headers)).rejects.toThrow('fetch failed');

    const { session_id } = await client.call('session.CreateSession', {}, headers);
    const { sessions } = await client.call('session.ListRecentSessions', { limit: 1 });
    // Limited to the latest, since the session of an earlier case is still in the list.
    expect(sessions).toMatchObject([{ session_id, client_request_id: 'create-2' }]);
  });

  it('take the whole service away, but for themselves', async () => {
    // 100 is more than the requests made here, so the fault can't run out before the reset. The
    // reset goes over HTTP to show that the addresses of the switches still answer.
    service.switches.fail({ target: '/', times: 100, cut: 'before' });
    await expect(get('/healthz')).rejects.toThrow('fetch failed');
    await expect(client.connect()).rejects.toBeTruthy();

    await fetch(`${service.url}/dev/v1/switches/reset`, { method: 'POST' });
    expect((await get('/healthz')).status).toBe(200);
  });

  it('refuse a setting that does not exist', () => {
    // The misspelt name is the point of the case, and the cast gets it past the compiler to the
    // check at run time.
    expect(() => service.switches.set({ planMising: true } as object)).toThrow('INVALID_ARGUMENT');
  });
});
