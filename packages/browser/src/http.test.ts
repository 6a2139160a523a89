import { HttpAbortError, type AbortSignalLike } from '@qd/core/runtime.ts';
import { expect, it, vi } from 'vitest';
import { createHttpTransport, type Fetch } from './http.ts';

const request = { method: 'GET', url: 'http://service/x', headers: { accept: '*/*' } };

/** A caller's own signal, as the outbox makes them. */
function ownSignal() {
  const listeners = new Set<() => void>();
  const signal: AbortSignalLike = {
    get aborted() {
      return aborted;
    },
    addEventListener: (_type, listener) => listeners.add(listener),
    removeEventListener: (_type, listener) => listeners.delete(listener),
  };
  let aborted = false;
  const abort = () => {
    aborted = true;
    for (const listener of [...listeners]) listener();
  };
  return { signal, abort, listeners };
}

/** Fetches like the page does: pending until it is aborted. */
const neverAnswers: Fetch = (_url, init) =>
  new Promise((_resolve, reject) => {
    init?.signal?.addEventListener('abort', () => reject(new DOMException('gone', 'AbortError')));
  });

it('answers status, headers and body', async () => {
  const http = createHttpTransport(async () =>
    Response.json({ ok: true }, { status: 201, headers: { 'Retry-After': '2' } }),
  );
  const response = await http.send(request);

  expect(response).toMatchObject({ status: 201, headers: { 'retry-after': '2' } });
  expect(await response.text()).toBe('{"ok":true}');
});

it('sends nothing when the signal is aborted already', async () => {
  const fetchImpl = vi.fn<Fetch>();
  const { signal, abort } = ownSignal();
  abort();

  const sent = createHttpTransport(fetchImpl).send({ ...request, signal });

  await expect(sent).rejects.toBeInstanceOf(HttpAbortError);
  expect(fetchImpl).not.toHaveBeenCalled();
});

it('stops the request with the caller’s own signal and lets go of it', async () => {
  const { signal, abort, listeners } = ownSignal();
  const sent = createHttpTransport(neverAnswers).send({ ...request, signal });
  abort();

  await expect(sent).rejects.toBeInstanceOf(HttpAbortError);
  expect(listeners.size).toBe(0);
});

it.each([
  { what: 'fails to arrive', body: () => Promise.reject(new TypeError('cut')) },
  { what: 'arrives all the same', body: () => Promise.resolve('late') },
])('counts as aborted when the body $what after an abort', async ({ body }) => {
  const { signal, abort } = ownSignal();
  const response = Object.assign(new Response(), { text: body });
  const answer = await createHttpTransport(async () => response).send({ ...request, signal });
  abort();

  await expect(answer.text()).rejects.toBeInstanceOf(HttpAbortError);
});

it('passes other failures on unchanged', async () => {
  const failure = new TypeError('Failed to fetch');
  const http = createHttpTransport(() => Promise.reject(failure));

  await expect(http.send(request)).rejects.toBe(failure);
});
