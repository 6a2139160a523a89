import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer, request, type IncomingMessage, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';
import { ownSitePort } from '../testing/ownSitePort.ts';

const PROJECT = 'p_status_page';
let service: LocalService;
let client: TestClient;

beforeAll(async () => {
  const firstSitePort = ownSitePort();
  service = await startLocalService({ withSamples: true, pace: 0, firstSitePort });
  client = await createTestClient(service);
});
afterAll(() => service.close());

/** Names below `.localhost` are for browsers; Node gets there by the number. */
async function visit(address: string, headers: Record<string, string> = {}) {
  const url = new URL(address);
  const sent = request({
    host: '127.0.0.1',
    port: url.port,
    path: url.pathname + url.search,
    headers: { host: url.host, ...headers },
  }).end();
  const [answer] = (await once(sent, 'response')) as [IncomingMessage];
  return { status: answer.statusCode, headers: answer.headers, body: await text(answer) };
}

/** A server that somebody runs for the project. */
async function serve(listener: RequestListener, project_id = PROJECT) {
  const server = createServer(listener).listen(0);
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  const { port } = server.address() as AddressInfo;
  await service.switches.listen({ project_id, port });
  return { server, port };
}

const openSite = async (port: number, more = {}): Promise<string> =>
  (await client.call('preview.OpenSite', { project_id: PROJECT, port, ...more })).url;
const originOf = async (port: number, more = {}) => new URL(await openSite(port, more)).origin;

describe('the gateway', () => {
  it('shows a site under a name of its own, and the site sees itself', async () => {
    const { port } = await serve(({ headers, url }, response) => {
      response.setHeader('location', `http://localhost:${port}/next?a#b`);
      response.setHeader('set-cookie', 'id=1; Domain=localhost; SameSite=Lax; Path=/');
      response.end(JSON.stringify([url, headers.host, headers.origin, headers.cookie]));
    });
    const url = await openSite(port, { path: '/v1/me?a=1&b' });
    // The mark in the link proves who opens it. Neither the user nor the site sees it again.
    const marked = await visit(url);
    expect([marked.status, marked.headers.location]).toEqual([302, '/v1/me?a=1&b']);
    const elsewhere = await visit(url.replace('/v1/me', '//evil.test/'));
    expect(elsewhere.headers.location).toBe('/evil.test/?a=1&b');

    const { origin } = new URL(url);
    const cookie = 'id=1; __qd_preview=x';
    const plain = await visit(`${origin}/v1/me?a=1&b`, { origin, cookie });
    expect(JSON.parse(plain.body)).toEqual([
      '/v1/me?a=1&b',
      `localhost:${port}`,
      `http://localhost:${port}`,
      'id=1',
    ]);
    expect(plain.headers.location).toBe('/next?a#b');
    expect(plain.headers['set-cookie']).toEqual(['id=1; SameSite=Lax; Path=/']);

    const framed = await visit(await originOf(port, { frame: true }), {
      origin: 'http://evil.test',
    });
    expect(JSON.parse(framed.body)[2]).toBe('http://evil.test');
    expect(framed.headers['set-cookie']).toEqual([
      'id=1; Path=/; SameSite=None; Secure; Partitioned',
    ]);
  });

  it('knows the names that it has handed out, and no port by its number', async () => {
    const { port } = await serve((_request, response) => response.end('secret'));
    const known = new URL(await openSite(port));
    const hosts = [
      `${port}-aaaaaaaaaaaaaaaaaaaaaaaaaa.preview.localhost`,
      `${port}.preview.localhost`,
      'preview.localhost',
      `localhost:${port}`,
      `${known.hostname}.evil.test`,
    ];
    const answers = hosts.map((host) => visit(`http://127.0.0.1:${known.port}/`, { host }));
    expect((await Promise.all(answers)).map(({ status }) => status)).toEqual(hosts.map(() => 404));

    // A port that no server of the project listens on may belong to anything else.
    const servicePort = Number(new URL(service.url).port);
    const foreign = await visit(await originOf(servicePort));
    expect([foreign.status, foreign.body]).toEqual([502, expect.stringContaining('Can’t connect')]);
  });

  it('passes on sockets, and events one by one', async () => {
    const { server, port } = await serve((_request, response) => {
      response.writeHead(200, { 'content-type': 'text/event-stream' });
      response.write('data: first\n\n');
    });
    const sockets = new WebSocketServer({ server });
    sockets.on('connection', (socket, { headers }) => {
      socket.on('message', () => socket.send(`from ${headers.origin}`));
    });
    const { origin, host, port: gatewayPort } = new URL(await openSite(port));
    const socket = new WebSocket(`ws://127.0.0.1:${gatewayPort}/`, { headers: { host }, origin });
    await once(socket, 'open');
    socket.send('hi');
    const [data] = await once(socket, 'message');
    expect(String(data)).toBe(`from http://localhost:${port}`);
    socket.terminate();

    const events = request({ host: '127.0.0.1', port: gatewayPort, headers: { host } }).end();
    const [answer] = (await once(events, 'response')) as [IncomingMessage];
    const [first] = await once(answer, 'data');
    expect(String(first)).toBe('data: first\n\n');
    events.destroy();
  });

  it.each([
    { 'x-frame-options': 'SAMEORIGIN' },
    { 'content-security-policy': "default-src 'self'; frame-ancestors 'self'" },
    { 'content-security-policy': 'frame-ancestors *', 'x-frame-options': 'DENY', isShown: 'yes' },
  ])('tells which page refuses to be framed: %o', async ({ isShown, ...headers }) => {
    const { port } = await serve((_request, response) =>
      response.writeHead(200, headers as Record<string, string>).end('the page'),
    );
    const origin = await originOf(port, { frame: true });
    const { body } = await visit(origin, { 'sec-fetch-dest': 'iframe' });
    expect(body).toContain(isShown ? 'the page' : 'content="frame_blocked"');
  });
});

it('lists a server from its first answer to its end, and tells the clients', async () => {
  const socket = await client.connect();
  onTestFinished(() => socket.close());
  const project_id = 'p_trail_notes';
  const { server, port } = await serve((_request, response) => response.end(), project_id);
  const preview = { port, preview_url: `/p/${project_id}/preview?port=${port}&title=Trail+notes` };
  const ports = () => client.call('preview.ListPorts', { project_id });
  expect((await ports()).previews).toContainEqual(preview);
  const news = (added: number[]) =>
    socket.frame(({ data }) => {
      const payload = data?.payload ?? {};
      return payload.project_id === project_id && String(payload.added) === String(added);
    });
  await news([port]);
  server.close();
  await news([]);
  expect((await ports()).previews).not.toContainEqual(preview);
});

describe('files', () => {
  const open = (file: string) =>
    client.call('preview.OpenFile', { project_id: PROJECT, path: file });

  it('open without their scripts, on a host of their own', async () => {
    const { url } = await open('index.html');
    const { hostname, origin } = new URL(url);
    expect(hostname).toMatch(/^[a-z0-9]{26}\.preview\.localhost$/);
    const page = await visit(`${origin}/index.html`);
    expect(page.body).toContain('<h1>Service status</h1>');
    expect(page.headers['content-security-policy']).toBe('sandbox');
    const script = await visit(`${origin}/status.js`);
    expect(script.headers['content-type']).toBe('text/plain; charset=utf-8');
  });

  it('stay closed where they hold secrets or lie outside', async () => {
    const { localDir } = service.state.projects.get(PROJECT)!;
    await writeFile(path.join(localDir, '.env'), 'KEY=1');
    const { origin } = new URL((await open('index.html')).url);
    for (const file of ['.env', '.env/.', '.git/config', '../tea-shop/README.md', 'missing']) {
      await expect(open(file)).rejects.toMatchObject({ status: 404 });
      const address = `${origin}/${encodeURIComponent(file)}`;
      expect(await visit(address)).toMatchObject({ status: 404 });
    }
  });
});

describe('a share', () => {
  const share = (fields = {}) =>
    client.call('preview.CreateShare', {
      project_id: PROJECT,
      kind: 'file',
      path: 'index.html',
      scope: 'link',
      expires_in_days: 7,
      ...fields,
    });

  it('opens its one file by a link that is told once, until it is revoked', async () => {
    const { share_url, ...created } = await share();
    const { items } = await client.call('preview.ListShares', { project_id: PROJECT });
    expect(items[0]).toEqual(created);
    const [token = ''] = new URL(share_url).hostname.split('.');
    expect(token).toMatch(/^s-[a-z0-9]{26}$/);
    expect(JSON.stringify(service.state.snapshot()).includes(token)).toBe(false);

    expect(await visit(share_url)).toMatchObject({ status: 200 });
    expect(await visit(`${new URL(share_url).origin}/status.js`)).toMatchObject({ status: 404 });
    await client.call('preview.RevokeShare', { share_id: created.share_id });
    expect(await visit(share_url)).toMatchObject({ status: 410 });
  });

  it('ends in time, and rests while it is paused', async () => {
    const { share_url, share_id } = await share();
    const row = service.state.table<object>('shares').get(share_id);
    service.switches.put({ table: 'shares', id: share_id, row: { ...row, status: 'paused' } });
    expect(await visit(share_url)).toMatchObject({ status: 403 });
    const row2 = { ...row, expires_at: new Date(0).toISOString() };
    service.switches.put({ table: 'shares', id: share_id, row: row2 });
    expect(await visit(share_url)).toMatchObject({ status: 410 });
    const { items } = await client.call('preview.ListShares', { project_id: PROJECT });
    expect(items).toContainEqual(expect.objectContaining({ share_id, status: 'expired' }));
  });

  it('still opens after a restart of the service', async () => {
    const folder = await mkdtemp(path.join(tmpdir(), 'previews-'));
    onTestFinished(() => rm(folder, { recursive: true }));
    const first = await startLocalService({ folder, withSamples: true });
    const owner = await createTestClient(first);
    const { share_url } = await owner.call('preview.CreateShare', {
      project_id: PROJECT,
      kind: 'file',
      path: 'index.html',
      scope: 'public',
      expires_in_days: 1,
    });
    await first.close();
    await expect(visit(share_url)).rejects.toThrow('ECONNREFUSED');
    const second = await startLocalService({ folder });
    onTestFinished(() => second.close());
    await vi.waitFor(async () => expect(await visit(share_url)).toMatchObject({ status: 200 }));
  });

  it('for its owner alone opens with a mark from one of the owner’s own links', async () => {
    const { port } = await serve((_request, response) => response.end('mine'));
    const site = { kind: 'site', port, path: '/docs', scope: 'self' };
    const { share_url } = await share(site);
    expect(await visit(share_url)).toMatchObject({ status: 403 });

    const markOf = async (owner: TestClient, project_id: string) => {
      const { url } = await owner.call('preview.OpenSite', { project_id, port });
      return new URL(url).searchParams.get('__qd_preview');
    };
    const opened = await visit(`${share_url}?__qd_preview=${await markOf(client, PROJECT)}`);
    expect([opened.status, opened.headers.location]).toEqual([302, '/docs']);
    const [cookie = ''] = opened.headers['set-cookie']?.[0]?.split(';') ?? [];
    expect(await visit(share_url, { cookie })).toMatchObject({ status: 200, body: 'mine' });

    const forged = cookie.replace(/.$/, (last) => (last === 'A' ? 'B' : 'A'));
    expect(await visit(share_url, { cookie: forged })).toMatchObject({ status: 403 });
  });

  it.each([{ expires_in_days: 31 }, { scope: 'all' }, { kind: 'site', port: 0 }, { path: '.env' }])(
    'is refused with %o',
    async (fields) => {
      await expect(share(fields)).rejects.toMatchObject({ status: expect.toBeOneOf([400, 404]) });
    },
  );
});

describe('the agent', () => {
  async function ask(text: string): Promise<string> {
    const session_id = 'preview-work';
    const log =
      service.state.sessions.get(session_id) ??
      service.state.addSession({
        session_id,
        workspace_id: service.state.projects.get(PROJECT)!.workspace_id,
        project_id: PROJECT,
        state: 'idle',
        control_epoch: 1,
      });
    const before = log.events.length;
    await client.call('session.SendMessage', { session_id, clientMsgId: text, text });
    await vi.waitFor(() => expect(log.session.state).toBe('idle'));
    const said = log.events.slice(before).filter(({ type }) => type === 'message');
    return JSON.stringify(said.at(-1));
  }

  it('starts the project’s site, ends it, and starts it again where it was', async () => {
    const port = Number(/localhost:(\d+)/.exec(await ask('Please #serve it'))?.[1]);
    const origin = await originOf(port);
    expect(await visit(origin)).toMatchObject({ status: 200 });
    await ask('#crash');
    expect(await visit(origin)).toMatchObject({ status: 502 });
    await ask(
      `The preview can’t load: the dev server at localhost:${port} isn’t running (nothing is listening on port ${port}).`,
    );
    expect(await visit(origin)).toMatchObject({ status: 200 });
  });
});
