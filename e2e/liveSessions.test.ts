import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import { createBrowserRuntime } from '@qd/browser/runtime.ts';
import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { FetchMessagesRequest } from '@qd/contracts/realtime.ts';
import { createApiClient } from '@qd/core/api/client.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { RealtimeClient } from '@qd/core/realtime/client.ts';
import { Outbox } from '@qd/core/realtime/outbox.ts';
import { syncSession } from '@qd/core/realtime/session-sync.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import { startLocalService, type LocalService } from '@qd/local-service';
import { afterEach, expect, it, vi } from 'vitest';

const TEXTS = ['#subagents', '#plan', '#permission', '#markdown', '#thinking', 'Add a test'];

let service: LocalService;
let token: KelvaneToken;
afterEach(() => service.close());

async function startService(pace: number): Promise<void> {
  service = await startLocalService({ pace, log: () => {} });
  token = await createClient().api.call('stubs.IssueDevToken', {});
}

/** The client core as a page runs it, with shorter waits between attempts to connect. */
function createClient() {
  const runtime = createBrowserRuntime();
  const stores = createStores();
  const api = createApiClient({
    runtime,
    baseUrl: service.url,
    auth: {
      mode: 'token',
      getToken: async () => token ?? null,
      refresh: async () => false,
      onUnauthenticated: () => {},
    },
  });
  const fetchPage = (request: FetchMessagesRequest) =>
    api.call('messaging.FetchMessages', request, { retryRateLimited: false });
  const client = new RealtimeClient({
    runtime,
    url: `${service.url.replace('http', 'ws')}/v1/ws`,
    token: () => token.access_token,
    deviceId: 'test',
    clientVersion: 'test/1',
    ...{ serviceNow: Date.now, computerNow: Date.now },
    fetchSince: (session_id, since_seq) => fetchPage({ session_id, since_seq, limit: 500 }),
    fetchWindow: (session_id, window) => fetchPage({ session_id, ...window, limit: 1000 }),
    backoffBaseMs: 20,
    refillDelayMs: 20,
  });
  const outbox = new Outbox({ api, scheduler: runtime.scheduler, now: Date.now, retryDelayMs: 20 });
  const follow = (sessionId: string) =>
    syncSession(
      { client, stores, scheduler: runtime.scheduler, outbox, serviceNow: Date.now },
      sessionId,
      0,
    );
  /** New sessions, which the client follows from the start. */
  async function open(count: number): Promise<string[]> {
    const sessions = Array.from({ length: count }, () => api.call('session.CreateSession', {}));
    const sessionIds = (await Promise.all(sessions)).map(({ session_id }) => session_id);
    sessionIds.forEach(follow);
    return sessionIds;
  }
  return { api, stores, client, outbox, follow, open };
}

/** Draws from [0, 1), the same ones for the same seed. */
function createRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}

async function until(isTrue: () => boolean): Promise<void> {
  while (!isTrue()) await sleep(5);
}

type Client = ReturnType<typeof createClient>;

const eventsOf = (sessionId: string) => service.state.sessions.get(sessionId)!.events;

/** Sends until the message has arrived, as a patient user would. */
async function say({ outbox }: Client, sessionId: string, text: string): Promise<void> {
  const id = randomUUID();
  let result = await outbox.send(sessionId, id, text);
  while (!result.ok && outbox.list(sessionId).length > 0)
    result = await outbox.retry(sessionId, id);
}

/** Allows whatever the agent asks for, until its turn has ended. */
async function turnEnd({ api, stores }: Client, sessionId: string): Promise<void> {
  await until(() => {
    const { pendingBySession } = stores.approvals.getState();
    for (const approval_id of pendingBySession[sessionId] ?? []) {
      // Refused when the answer before this one has arrived.
      api.call('session.AnswerApproval', { approval_id, decision: 'allow' }).catch(() => {});
    }
    return service.state.sessions.get(sessionId)!.session.state === 'idle';
  });
}

/** Two turns, one of them stopped, and a message that is replaced afterwards. */
async function converse(client: Client, sessionId: string, texts: string[]): Promise<void> {
  await say(client, sessionId, texts[0]!);
  await turnEnd(client, sessionId);
  await say(client, sessionId, texts[1]!);
  await client.api.call('session.StopTurn', { session_id: sessionId, scope: 'turn' });
  await turnEnd(client, sessionId);

  // Nobody edits what hasn't come back yet.
  await until(() => client.outbox.list(sessionId).length === 0);
  await edit(client, sessionId, texts[2]!);
  await turnEnd(client, sessionId);
}

/** Replaces the last message once the agent rests, which may begin another turn by itself. */
async function edit(client: Client, sessionId: string, text: string): Promise<void> {
  const { seq } = eventsOf(sessionId).findLast(isUserMessage)!;
  const message = { session_id: sessionId, seq, clientMsgId: randomUUID(), text };
  try {
    await client.api.call('session.EditMessage', message);
  } catch (error) {
    if (!isApiErrorCode(error, 'CONFLICT')) throw error;
    await turnEnd(client, sessionId);
    await edit(client, sessionId, text);
  }
}

function isUserMessage({ type, payload }: PersistedEvent): boolean {
  return type === 'message' && (payload as { role?: string }).role === 'user';
}

function breakSomething({ switches }: LocalService, random: () => number): void {
  const faults = [
    () => switches.cutSockets(),
    () => switches.closeSockets({ reason: '{"retry_after_ms":10}' }),
    () => switches.silenceSockets(),
    () => switches.fail({ target: 'messaging.FetchMessages', status: 503 }),
    () => switches.fail({ target: 'messaging.FetchMessages', delay_ms: 100 }),
    () => switches.fail({ target: 'session.SendMessage', cut: 'after' }),
  ];
  faults[Math.floor(random() * faults.length)]!();
}

/** The service tells only of an edit in history that a message was edited. */
function rowsOf({ stores }: Client, sessionId: string): unknown[] {
  const rows = selectRows(sessionId)(stores.rows.getState());
  return rows.map((row) => ({ ...row, edited: undefined }));
}

it('shows what a fresh load shows, whatever breaks while the sessions run', async () => {
  const seed = 1 + Math.floor(Math.random() * 2_147_483_645);
  const random = createRandom(seed);
  await startService(0.02);
  const client = createClient();
  const sessionIds = await client.open(TEXTS.length);

  let isRunning = true;
  const conversations = sessionIds.map((sessionId, index) =>
    converse(client, sessionId, [...TEXTS.slice(index), ...TEXTS]),
  );
  const end = Promise.all(conversations).finally(() => (isRunning = false));
  while (isRunning) {
    await sleep(random() * 100);
    breakSomething(service, random);
    if (random() < 0.5) client.client.checkAlive('resume');
  }
  await end;
  service.switches.reset();
  client.client.checkAlive('resume');

  const fresh = createClient();
  for (const sessionId of sessionIds) {
    fresh.follow(sessionId);
    for (const { stores } of [client, fresh]) {
      const { seq } = eventsOf(sessionId).at(-1)!;
      await until(() => stores.events.getState().bySession[sessionId]?.maxSeq === seq);
    }
    await vi.waitFor(() =>
      expect(rowsOf(client, sessionId), `seed ${seed}`).toEqual(rowsOf(fresh, sessionId)),
    );
    expect(client.outbox.list(sessionId)).toEqual([]);
  }
  client.client.close();
  fresh.client.close();
});

it('sends a thousand messages, each once and in order, when every tenth is refused at first', async () => {
  await startService(0);
  const client = createClient();
  const sessionIds = await client.open(20);
  const sent = sessionIds.map(() => Array.from({ length: 50 }, () => randomUUID()));
  for (const [index, key] of sent.flat().entries()) {
    const target = 'session.SendMessage';
    if (index % 10 === 0) service.switches.fail({ target, key, status: 503 });
  }

  const results = sessionIds.flatMap((sessionId, index) =>
    sent[index]!.map((id) => client.outbox.send(sessionId, id, 'Hello')),
  );
  expect((await Promise.all(results)).filter(({ ok }) => !ok)).toEqual([]);

  const arrived = () =>
    sessionIds.map((sessionId) =>
      eventsOf(sessionId)
        .filter(isUserMessage)
        .map(({ clientMsgId }) => clientMsgId),
    );
  await until(() => arrived().flat().length >= 1000);
  await until(() => sessionIds.every((sessionId) => client.outbox.list(sessionId).length === 0));
  expect(arrived()).toEqual(sent);
  client.client.close();
});
