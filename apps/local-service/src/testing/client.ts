import { randomUUID } from 'node:crypto';
import {
  kelvaneOperations,
  PENDING_OPERATIONS,
  type ListedOperation,
} from '@qd/contracts/operations.ts';

/** A frame as it came; what its `data` holds is for the test to say. */
export interface Frame {
  type: string;
  id?: string;
  data?: any;
}

export interface TestClientOptions {
  email?: string;
  device_id?: string;
}

/** A plain client of a running service, signed in with a development token. */
export async function createTestClient({ url }: { url: string }, options: TestClientOptions = {}) {
  const token = await callOperation(url, 'stubs.IssueDevToken', { ...options });
  const headers = { authorization: `Bearer ${token.access_token}` };

  return {
    token: token.access_token as string,
    userId: token.user_id as string,
    call: (
      id: ListedOperation,
      params: Record<string, unknown> = {},
      more: Record<string, string> = {},
    ) => callOperation(url, id, params, { ...headers, ...more }),
    connect: () => openTestSocket(url, token.access_token),
  };
}

export type TestClient = Awaited<ReturnType<typeof createTestClient>>;

/** The service's error answer. */
export class CallFailure extends Error {
  override name = 'CallFailure';
  readonly status: number;
  readonly body: any;

  constructor(id: string, status: number, body: any) {
    super(`${id} answered ${status} ${JSON.stringify(body)}`);
    this.status = status;
    this.body = body;
  }
}

export async function callOperation(
  url: string,
  id: ListedOperation,
  params: Record<string, unknown> = {},
  headers: Record<string, string> = {},
): Promise<any> {
  const { method, path } = (kelvaneOperations[id] ?? PENDING_OPERATIONS[id])!;
  const address = new URL(
    path.replaceAll(/\{(\w+)\}/g, (_field, name: string) =>
      encodeURIComponent(String(params[name])),
    ),
    url,
  );
  const hasBody = method !== 'GET' && method !== 'DELETE';
  if (!hasBody) {
    for (const [name, value] of Object.entries(params)) {
      if (!path.includes(`{${name}}`)) address.searchParams.set(name, String(value));
    }
  }
  const answer = await fetch(address, {
    method,
    headers: { ...(method !== 'GET' && { 'idempotency-key': randomUUID() }), ...headers },
    ...(hasBody && { body: JSON.stringify(params) }),
  });
  const text = await answer.text();
  const body = text === '' ? {} : JSON.parse(text);
  if (!answer.ok) throw new CallFailure(id, answer.status, body);
  return body;
}

/** A realtime connection that keeps every frame it received. */
export async function openTestSocket(url: string, token?: string) {
  const socket = new WebSocket(`${url.replace('http', 'ws')}/v1/ws`);
  const frames: Frame[] = [];
  const waiting = new Set<(frame: Frame) => void>();
  let pongs = 0;
  const closed = new Promise<{ code: number; reason: string }>((resolve) => {
    socket.addEventListener('close', ({ code, reason }) => resolve({ code, reason }));
  });
  socket.addEventListener('message', ({ data }) => {
    const frame: Frame = JSON.parse(data);
    frames.push(frame);
    if (frame.type === 'pong') pongs += 1;
    for (const check of [...waiting]) check(frame);
  });

  function send(type: string, data: object, id?: string): void {
    socket.send(JSON.stringify({ type, id, data }));
  }

  /** The first frame, past or to come, that the test is about. */
  function frame(isWanted: (frame: Frame) => unknown): Promise<Frame> {
    const past = frames.find(isWanted);
    if (past) return Promise.resolve(past);
    return new Promise((resolve) => {
      function check(next: Frame): void {
        if (!isWanted(next)) return;
        waiting.delete(check);
        resolve(next);
      }
      waiting.add(check);
    });
  }

  /** Settles when the service has answered everything sent before. */
  async function settle(): Promise<void> {
    const expected = pongs + 1;
    send('ping', { t: 0 });
    await frame(() => pongs >= expected);
  }

  await new Promise((resolve, reject) => {
    socket.addEventListener('open', resolve);
    socket.addEventListener('error', reject);
  });
  send('connect', { token, device_id: 'test', client_version: 'test/1' }, 'c1');

  return {
    frames,
    frame,
    send,
    settle,
    closed,
    subscribe: (sessionId: string, sinceSeq = 0) =>
      send('subscribe', { subscriptions: [{ session_id: sessionId, since_seq: sinceSeq }] }),
    /** The persisted events of a session, in the order of their arrival. */
    events: (sessionId: string) =>
      frames.flatMap(({ type, data }) =>
        type === 'event' && !data?.stream && data?.session_id === sessionId ? [data] : [],
      ),
    close: () => socket.close(),
  };
}

export type TestSocket = Awaited<ReturnType<typeof openTestSocket>>;
