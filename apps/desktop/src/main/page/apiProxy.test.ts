import { once } from 'node:events';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { gzipSync } from 'node:zlib';
import type { PageReply } from '@qd/shell/partition.ts';
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { guardProxyInitiator, proxyTarget, rewriteWsOrigin } from './apiProxy.ts';
import { handleBundleProtocol } from './appScheme.ts';

const partition = createFakeShell({ fetch }).partition('persist:main');
let answer: (request: http.IncomingMessage, response: http.ServerResponse) => unknown;
const service = http.createServer((request, response) => void answer(request, response));

beforeAll(async () => {
  service.listen(0, '127.0.0.1');
  await once(service, 'listening');
  const { port } = service.address() as AddressInfo;
  const apiBase = `http://127.0.0.1:${port}/base/`;
  handleBundleProtocol(partition, { rendererDir: '/nowhere', apiBase, csp: '' });
});

afterAll(() => {
  service.closeAllConnections();
  service.close();
});

const textOf = ({ body }: PageReply) => new Response(body).text();

it('carries a call to the service without what concerns the page alone', async () => {
  answer = async (request, response) => {
    const { method, url, headers } = request;
    response.end(JSON.stringify({ method, url, headers, body: await text(request) }));
  };
  const reply = await partition.request('app://bundle/api/v1/sessions?limit=20', {
    method: 'POST',
    headers: {
      Origin: 'app://bundle',
      Referer: 'app://bundle/index.html',
      Cookie: 'a=1',
      Host: 'bundle',
      Authorization: 'Bearer abc',
      'Accept-Encoding': 'gzip, deflate, br, zstd',
    },
    body: '{"title":"你好"}',
  });

  const { headers, ...received } = JSON.parse(await textOf(reply));
  expect(received).toEqual({
    method: 'POST',
    url: '/base/v1/sessions?limit=20',
    body: '{"title":"你好"}',
  });
  expect(headers).toMatchObject({ authorization: 'Bearer abc' });
  expect(headers).not.toHaveProperty('origin');
  expect(headers).not.toHaveProperty('referer');
  expect(headers).not.toHaveProperty('cookie');
  expect(headers.host).not.toBe('bundle');
  expect(headers['accept-encoding']).not.toContain('zstd');
});

it('gives the page a readable answer that can run nothing and sets no cookie', async () => {
  answer = (_request, response) => {
    response.writeHead(418, 'Teapot', {
      'Content-Type': 'text/html',
      'Content-Encoding': 'gzip',
      'Content-Security-Policy': 'script-src *',
      'Set-Cookie': ['a=1', 'b=2'],
      'X-Request-Id': 'r1',
    });
    response.end(gzipSync('<script>'));
  };
  const reply = await partition.request('app://bundle/api/v1/x');

  expect(reply).toMatchObject({ status: 418, statusText: 'Teapot' });
  expect(await textOf(reply)).toBe('<script>');
  const headers = Object.fromEntries(reply.headers);
  expect(headers).toMatchObject({
    'content-type': 'text/html',
    'content-security-policy': "sandbox; default-src 'none'",
    'x-content-type-options': 'nosniff',
    'x-request-id': 'r1',
  });
  for (const name of ['set-cookie', 'content-encoding', 'content-length', 'transfer-encoding']) {
    expect(headers).not.toHaveProperty(name);
  }
});

it('hands redirects and empty answers on as they are', async () => {
  answer = ({ url }, response) => {
    if (url === '/base/moved') response.writeHead(302, { Location: 'https://other.test/' });
    else response.writeHead(204);
    response.end();
  };
  const moved = await partition.request('app://bundle/api/moved');
  expect(moved.status).toBe(302);
  expect(moved.headers.get('location')).toBe('https://other.test/');
  expect(await partition.request('app://bundle/api/empty')).toMatchObject({
    status: 204,
    body: null,
  });
});

it('streams the answer, and stops the service when the page gives up', async () => {
  const closed = Promise.withResolvers<void>();
  answer = (_request, response) => {
    response.on('close', closed.resolve);
    response.write('first');
  };
  const page = new AbortController();
  const { body } = await partition.request('app://bundle/api/v1/x', { signal: page.signal });
  const reader = (body as ReadableStream<Uint8Array>).getReader();
  expect(Buffer.from((await reader.read()).value!).toString()).toBe('first');

  page.abort();
  await closed.promise;
  await expect(reader.read()).rejects.toThrow();
});

it('asks once more when a question gets lost, as over a connection from before a sleep', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const asked: (string | undefined)[] = [];
  answer = ({ method }, response) => {
    asked.push(method);
    if (asked.length > 2) response.end('here');
  };
  const written = partition.request('app://bundle/api/v1/x', { method: 'POST' });
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  const reading = partition.request('app://bundle/api/v1/x');
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  vi.advanceTimersByTime(5000);
  expect(await textOf(await reading)).toBe('here');
  expect(asked, 'nothing is written twice').toEqual(['POST', 'GET', 'GET']);

  vi.useRealTimers();
  service.closeAllConnections();
  await expect(written).rejects.toThrow();
});

it.each([
  {
    url: 'app://bundle/api/v1/x?a=%2F',
    apiBase: 'https://api.test',
    to: 'https://api.test/v1/x?a=%2F',
  },
  { url: 'app://bundle/api/v1/x', apiBase: 'https://api.test/a', to: 'https://api.test/a/v1/x' },
  { url: 'app://bundle/api//other.test/x', apiBase: 'https://api.test', to: undefined },
  { url: 'app://bundle/api/\\other.test/x', apiBase: 'https://api.test', to: undefined },
  { url: 'app://other/api/v1/x', apiBase: 'https://api.test', to: undefined },
  { url: 'app://bundle/apis', apiBase: 'https://api.test', to: undefined },
])('sends $url to $to', ({ url, apiBase, to }) => {
  expect(proxyTarget(url, apiBase)?.href).toBe(to);
});

it('lets the interface alone call the service', async () => {
  const own = createFakeShell({ fetch: async () => new Response('data') }).partition('main');
  const lines: string[] = [];
  handleBundleProtocol(own, { rendererDir: '/nowhere', apiBase: 'https://api.test', csp: '' });
  guardProxyInitiator(own, 'http://localhost:5173/test.html', (line) => lines.push(line));
  const callFrom = (frameOrigin: string | null, resourceType = 'fetch') =>
    own.request('app://bundle/api/v1/x', { frameOrigin, resourceType });

  await callFrom('app://bundle');
  await callFrom('http://localhost:5173');
  await expect(callFrom('https://80-a.previews.test')).rejects.toThrow('Failed to fetch');
  await expect(callFrom('null', 'image')).rejects.toThrow('Failed to fetch');
  await expect(callFrom(null, 'script')).rejects.toThrow('Failed to fetch');
  expect(lines).toEqual([
    '[api-proxy] 拒绝：发起方不是随包界面 origin=https://80-a.previews.test type=fetch',
    '[api-proxy] 拒绝：发起方不是随包界面 origin=null type=image',
    '[api-proxy] 拒绝：发起方不是随包界面 origin=无 type=script',
  ]);
});

it('shows the service its own origin when the interface opens the realtime socket', () => {
  const sockets = createFakeShell().partition('persist:main');
  rewriteWsOrigin(sockets, 'https://api.test:8443/base');
  const originAt = (url: string, Origin: string) =>
    sockets.socketHeaders(url, { Origin }).get('origin');

  expect(originAt('wss://api.test:8443/v1/ws', 'app://bundle')).toBe('https://api.test:8443');
  expect(originAt('wss://api.test:8443/v1/ws', 'https://a.test')).toBe('https://a.test');
  expect(originAt('wss://api.test/v1/ws', 'app://bundle')).toBe('app://bundle');
});
