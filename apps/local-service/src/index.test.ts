import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import type { PersistedEvent } from '@qd/contracts/events.ts';
import { afterEach, expect, it } from 'vitest';
import { startLocalService, type LocalService } from './index.ts';
import { createTestClient, type TestClient, type TestSocket } from './testing/client.ts';

let service: LocalService;
let client: TestClient;
afterEach(() => service.close());

async function start(pace: number): Promise<void> {
  service = await startLocalService({ pace });
  client = await createTestClient(service);
}

const send = (session_id: string, clientMsgId: string, text: string) =>
  client.call(
    'session.SendMessage',
    { session_id, clientMsgId, text },
    { 'idempotency-key': clientMsgId },
  );

/** Waits until the session's turn has ended, as this client hears it. */
async function turnEnd(socket: TestSocket, sessionId: string): Promise<void> {
  await socket.frame(
    ({ data }) => data?.session_id === sessionId && data.payload?.status === 'turn_completed',
  );
}

it('a client that loses the connection in the middle of a turn misses nothing', async () => {
  await start(0.02);
  const { session_id } = await client.call('session.CreateSession');
  const first = await client.connect();
  first.subscribe(session_id);
  await send(session_id, 'm1', 'What do you think of tabs?');
  await first.frame(({ data }) => data?.payload?.status === 'turn_started');
  service.switches.cutSockets();
  await first.closed;
  await sleep(5);

  // As the client core does it: history first, then the socket from where history ended.
  const seen: PersistedEvent[] = first.events(session_id);
  const since_seq = seen.at(-1)!.seq;
  const page = await client.call('messaging.FetchMessages', { session_id, since_seq, limit: 500 });
  const second = await client.connect();
  second.subscribe(session_id, page.messages.at(-1)?.seq ?? since_seq);
  await turnEnd(second, session_id);

  const received = [...seen, ...page.messages, ...second.events(session_id)];
  expect(received).toEqual(service.state.sessions.get(session_id)!.events);
  expect(received.map(({ type }) => type)).toEqual(
    expect.arrayContaining(['message', 'status', 'message', 'status']),
  );
});

it('doubles no message when 200 are sent twice under their keys, into several sessions', async () => {
  await start(0);
  const sessions = await Promise.all(
    Array.from({ length: 4 }, async () => (await client.call('session.CreateSession')).session_id),
  );
  const sockets = await Promise.all([client.connect(), client.connect()]);
  for (const socket of sockets) for (const sessionId of sessions) socket.subscribe(sessionId);

  const messages = Array.from({ length: 200 }, (_, index) => ({
    sessionId: sessions[index % sessions.length]!,
    id: randomUUID(),
  }));
  await Promise.all(
    [...messages, ...messages].map(({ sessionId, id }) => send(sessionId, id, 'Hello')),
  );
  const isDone = () =>
    sessions.every((sessionId) => service.state.sessions.get(sessionId)!.session.state === 'idle');
  while (!isDone()) await sleep(20);
  for (const socket of sockets) await socket.settle();

  for (const socket of sockets) {
    const received = sessions.flatMap((sessionId) => socket.events(sessionId));
    const ids = received.flatMap(({ payload }) => payload.clientMsgId ?? []);
    expect(ids).toHaveLength(messages.length);
    expect(new Set(ids)).toEqual(new Set(messages.map(({ id }) => id)));
  }
});
