/*
 * Tests the service's WebSocket against a real service: what a subscriber gets from the stored log
 * and live, who gets it, and how connections are refused, disturbed or closed. The service and its
 * main client are shared by the tests, while each test gets a new session, so sequence numbers
 * start at 1 again. Most tests wait with `settle` before they look at the collected frames.
 */
import { once } from 'node:events';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import { startLocalService, type LocalService } from '../index.ts';
import type { SessionLog } from '../sessionLog.ts';
import { createTestClient, openTestSocket, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
let log: SessionLog;

beforeAll(async () => {
  service = await startLocalService({ log: vi.fn() });
  client = await createTestClient(service);
});
beforeEach(async () => {
  const { session_id } = await client.call('session.CreateSession');
  log = service.state.sessions.get(session_id)!;
});
afterAll(() => service.close());

it('replays what was stored and goes on live, without a gap and without a double', async () => {
  // Numbers 1 to 50 are stored before anybody connects.
  for (let seq = 1; seq <= 50; seq += 1) log.append('message', { text: `${seq}` });
  const { session_id } = log.session;
  const socket = await client.connect();

  socket.subscribe(session_id, 20);
  // Subscribing after 20 has to begin with 21. The live events are sent once the replay has begun,
  // where a gap or a double could arise.
  await socket.frame(({ data }) => data?.seq === 21);
  log.append('message', { text: 'live' });
  // A broadcast isn't stored and takes no number, so `live` is 51 and the last one to acknowledge.
  log.broadcast('message', { text: 'streamed' });
  const streamed = await socket.frame(({ data }) => data?.stream === 'ephemeral');

  socket.send('ack', { session_id, max_seq: 51 });
  await socket.settle();

  const [connection] = service.sockets.connections;
  expect(connection?.client.acked.get(session_id)).toBe(51);
  // The slice holds 21 to 51. Comparing whole lists also catches a wrong order.
  expect(socket.events(session_id)).toEqual(log.events.slice(20));
  expect(streamed.data).toEqual({
    ...{ stream: 'ephemeral', session_id },
    ...{ type: 'message', payload: { text: 'streamed' } },
  });
});

it('tells who comes in the middle of an answer what is written so far', async () => {
  const { session_id } = log.session;
  const write = (message_id: string, text: string) =>
    log.broadcast('message', { role: 'assistant', message_id, text, delta: true });
  // This message was streamed and then stored as number 1, so it must not be told again as
  // unfinished.
  write('done', 'Old');
  log.append('message', { role: 'assistant', message_id: 'done', text: 'Old' });
  write('new', 'Half a ');
  write('new', 'wo');
  const socket = await client.connect();

  // Everything stored is already known from 1 on, so only the unfinished message is left to tell.
  socket.subscribe(session_id, 1);
  const { data } = await socket.frame((frame) => frame.data?.stream === 'ephemeral');
  // Both pieces arrive joined, and `delta: false` tells the client to take the text as a whole
  // instead of adding it.
  expect(data?.payload).toMatchObject({ message_id: 'new', text: 'Half a wo', delta: false });
});

it('sends no marks of an edit, which only history carries', async () => {
  log.append('message', { text: 'first' });
  // Event 1 is marked as replaced by 2, and the new message names what it was edited from; neither
  // mark may show in the frames.
  log.supersede(1, 2);
  log.append('message', { text: 'better' }, { edited_from_seq: 1 });
  const socket = await client.connect();
  socket.subscribe(log.session.session_id);
  await socket.frame(({ data }) => data?.seq === 2);

  // The keys of all events are compared as one exact set, so any further field would fail the
  // test.
  const keys = socket.events(log.session.session_id).flatMap((event) => Object.keys(event));
  expect(new Set(keys)).toEqual(new Set(['session_id', 'seq', 'type', 'payload', 'created_at']));
});

it('tells each client only what it follows', async () => {
  const { session_id, workspace_id } = log.session;
  const project = { project_id: 'p1', workspace_id: workspace_id!, name: 'P', dir: '/p' };
  service.state.projects.set('p1', {
    ...project,
    ...{ localDir: '/', state: 'ready', run_location: 'cloud', env_status: 'ready' },
  });
  const inProject = service.state.addSession({
    ...{ session_id: 's-p1', state: 'idle' },
    ...project,
  });
  const follower = await client.connect();
  const other = await client.connect();
  // This one belongs to another account, while `follower` and `other` share one.
  const stranger = await (await createTestClient(service, { email: 'new@example.com' })).connect();

  follower.send('subscribe', { subscriptions: [{ project_id: 'p1' }] });
  stranger.send('subscribe', { subscriptions: [{ project_id: 'p1' }] });
  stranger.subscribe(session_id);
  // The refusals have to be in before the changes are made, or the order of the frames would be
  // open.
  await stranger.frame(({ data }) => data?.session_id === session_id);
  await follower.settle();

  inProject.update({ state: 'running' });
  // Following a project brings changes of its sessions but not their messages, so this must not
  // reach the follower.
  inProject.append('message', {});
  // This session is in no project that anybody follows, yet both connections of its user hear of
  // the new title.
  log.update({ title: 'New title' });
  service.state.notifyUser(client.userId, 'notify.created', { id: 'n1' });
  for (const socket of [follower, other, stranger]) await socket.settle();

  // Each frame is reduced to one word: the session it is about, else its error code, else its
  // event type, else its frame type. Pongs are left out, since they tell nothing about
  // subscriptions.
  const news = ({ frames }: typeof follower) =>
    frames
      .filter(({ type }) => type !== 'pong')
      .map(({ type, data }) => data?.payload?.session_id ?? data?.code ?? data?.type ?? type);
  expect({ follower: news(follower), other: news(other), stranger: news(stranger) }).toEqual({
    follower: ['connected', 's-p1', session_id, 'notify.created'],
    other: ['connected', session_id, 'notify.created'],
    stranger: ['connected', 'NOT_FOUND', 'NOT_FOUND'],
  });
});

describe('a connection', () => {
  it('is refused when the token is bad', async () => {
    const socket = await openTestSocket(service.url, 'forged');
    // The socket does open, so that the error frame can be sent before it closes with 1008, the
    // code for a broken policy.
    expect((await socket.closed).code).toBe(1008);
    expect(socket.frames).toMatchObject([{ type: 'error', data: { code: 'UNAUTHENTICATED' } }]);
    expect(socket.frames[0]?.data).not.toHaveProperty('session_id');
  });

  it('is refused to pages of another site, which would ride on the user’s cookie', async () => {
    // `once` rejects when `error` comes before `open`, which turns a refused handshake into its
    // message.
    const outcome = (origin: string, headers = {}) =>
      once(new WebSocket(`${service.url}/v1/ws`, { origin, headers }), 'open').then(
        () => 'open',
        (error: Error) => error.message,
      );

    expect(await outcome('app://bundle')).toBe('Unexpected server response: 403');
    // A name of the other site that leads to this computer.
    const host = 'rebound.example:4100';
    // Host and origin agree here, so comparing the two with each other would not be enough to
    // refuse it.
    expect(await outcome(`http://${host}`, { host })).toBe('Unexpected server response: 403');
    expect(await outcome(service.url)).toBe('open');
  });

  it('survives frames that make no sense', async () => {
    const socket = await client.connect();
    // The first lacks its list and the second has an unknown type. `settle` then shows that the
    // connection still answers.
    socket.send('subscribe', {});
    socket.send('sing', {});
    await socket.settle();
    const codes = socket.frames.flatMap(({ data }) => data?.code ?? []);
    expect(codes).toEqual(['INVALID_ARGUMENT', 'INVALID_ARGUMENT']);
  });

  it('ends with the time after which to come back when the service restarts', async () => {
    // A service of its own is closed here, because the other tests still need the shared one.
    const other = await startLocalService();
    const socket = await (await createTestClient(other)).connect();
    await socket.settle();
    await other.close();
    // 1012 is the close code for a restarting service; the reason is JSON text, from which a
    // client can read how long to wait.
    expect(await socket.closed).toEqual({ code: 1012, reason: '{"retry_after_ms":1000}' });
  });
});

describe('switches', () => {
  it('let connections fall silent, while new ones work', async () => {
    const silent = await client.connect();
    await silent.settle();
    service.switches.silenceSockets();
    const next = await client.connect();
    // The silent connection would hear of this change, and its ping would be answered, if it
    // weren't silenced. The one pong it has comes from before.
    log.update({});
    silent.send('ping', { t: 1 });
    await next.settle();

    expect(silent.frames.map(({ type }) => type)).toEqual(['connected', 'pong']);
  });

  it('send old events again, leave a hole and push any frame', async () => {
    const { session_id } = log.session;
    const socket = await client.connect();
    socket.subscribe(session_id);
    service.switches.append({ session_id, type: 'message', payload: { text: 'one' } });
    // This uses up number 2 without an event, so the next message gets 3.
    service.switches.skipSeq({ session_id });
    service.switches.append({ session_id, type: 'message', payload: { text: 'two' } });
    await socket.settle();
    // The events are sent again under their old numbers, which gives 1, 3, 1, 3.
    service.switches.replay({ session_id });
    service.switches.push({ frame: { type: 'error', data: { code: 'STALE_EPOCH' } } });
    // The pushed frame is sent last, so once it is here the replayed ones are too.
    const pushed = await socket.frame(({ type }) => type === 'error');

    expect(socket.events(session_id).map((event) => event.seq)).toEqual([1, 3, 1, 3]);
    expect(pushed.data).toEqual({ code: 'STALE_EPOCH' });
  });

  it('close connections of a removed device, and tell it why', async () => {
    const device = { client_device_id: 'phone', name: 'Phone', platform: 'macos' };
    // The client connects with the same device id that it registers, by which its connection is
    // found when the device is removed.
    const owner = await createTestClient(service, { device_id: 'phone' });
    await owner.call('sync.RegisterDevice', device);
    const socket = await owner.connect();
    await socket.settle();
    service.switches.revokeDevice({ client_device_id: 'phone' });

    await socket.closed;
    // The reason has to be the last frame before the close, so the client can tell a removed
    // device from a bad token.
    expect(socket.frames.at(-1)).toMatchObject({
      type: 'error',
      data: { code: 'UNAUTHENTICATED', details: { reason: 'device_revoked' } },
    });
  });
});
