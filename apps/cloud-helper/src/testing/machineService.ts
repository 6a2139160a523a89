/*
 * Stands in for the service that a machine connects to, with HTTP answers and a WebSocket on one
 * port. Its owner changes `sessions`, `secrets` and `tokens` directly, and the next request sees
 * it. `startCall` sends a call and keeps its promise in `waiting` until a `result` frame with the
 * same id settles it. What the machine sends is kept in `frames`, and switches such as
 * `loseAnswer` make the connection misbehave on purpose.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import {
  MACHINE_SOCKET_PATH,
  type LinkEndReason,
  type MachineFrame,
  type MachineOp,
  type MachineResult,
  type MachineServiceFrame,
  type MachineTools,
} from '@qd/contracts/machineSocket.ts';
import type { SecretMeta } from '@qd/contracts/secret.ts';
import type { Session } from '@qd/contracts/session.ts';
import { WebSocketServer, type WebSocket } from 'ws';

/** The service's side of a machine: real HTTP and a real socket, with answers that its owner sets. */
export async function startMachineService({ heartbeatMs = 25_000 } = {}) {
  const sessions = new Map<string, Partial<Session>>();
  /** Of every workspace. */
  const secrets: Pick<SecretMeta, 'secret_id' | 'name'>[] = [];
  /** Those that still wait for their results. */
  const waiting = new Map<string, { session: string; settle: (result: MachineResult) => void }>();
  const frames: MachineFrame[] = [];
  const tokens = new Set(['token']);
  // The connection opened last. Frames go only there, and are dropped while there is none.
  let socket: WebSocket | undefined;
  let calls = 0;
  let isSilent = false;
  let losesAnswer = false;
  let deviceId = 'dev_1';

  // Looks at the set each time, so a token that a test takes out is refused from the next request
  // on. A socket that is already open stays open.
  function isSignedIn(authorization = ''): boolean {
    return tokens.has(authorization.replace('Bearer ', ''));
  }

  const server = createServer((request, response) => {
    const answer = (status: number, body: object) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
    const { pathname } = new URL(request.url ?? '', 'http://service');
    if (!isSignedIn(request.headers.authorization)) {
      return answer(401, { code: 'UNAUTHENTICATED', message: 'Sign in' });
    }
    if (pathname === '/v1/devices') return answer(200, { device_id: deviceId });
    if (pathname === '/v1/secrets') return answer(200, { secrets });
    // `/v1/sessions/s_1` is looked up as `s_1`. What the owner has set is spread last, so it can
    // replace the device and the state given here.
    const session = sessions.get(pathname.replace('/v1/sessions/', ''));
    if (session) return answer(200, { exec_device_id: deviceId, state: 'running', ...session });
    return answer(404, { code: 'NOT_FOUND', message: 'Not found' });
  });
  const sockets = new WebSocketServer({ noServer: true });
  server.on('upgrade', (request, stream, head) => {
    if (request.url !== MACHINE_SOCKET_PATH || !isSignedIn(request.headers.authorization)) {
      // An upgrade comes with a bare stream and no response object, so the refusal is written out
      // by hand.
      return stream.end('HTTP/1.1 401 Unauthorized\r\n\r\n');
    }
    sockets.handleUpgrade(request, stream, head, (opened) => {
      socket = opened;
      opened.on('message', (data) => {
        // While silent, frames are dropped before they are recorded: `frames` doesn't grow, and a
        // ping gets no pong.
        if (!isSilent) receive(JSON.parse((data as Buffer).toString()) as MachineFrame);
      });
    });
  });

  function send(frame: MachineServiceFrame): void {
    socket?.send(JSON.stringify(frame));
  }

  function openLink(session_id: string): void {
    // Names the calls of this session that still lack a result, so the machine can tell which ones
    // are awaited. After `forgetCalls` the list is empty.
    const own = [...waiting].filter(([, { session }]) => session === session_id);
    send({ type: 'link_opened', data: { session_id, calls: own.map(([id]) => id) } });
  }

  function receive(frame: MachineFrame): void {
    frames.push(frame);
    switch (frame.type) {
      case 'hello':
        // After `renameDevice`, a machine that still says hello with its old id ends up here. Its
        // frame has been recorded by then.
        if (frame.data.device_id !== deviceId) return socket?.close(1008, 'NOT_FOUND');
        return send({
          type: 'welcome',
          data: { machine_id: 'm_1', heartbeat_interval_ms: heartbeatMs },
        });
      case 'link_open':
        return openLink(frame.data.session_id);
      case 'add_folder':
        if (losesAnswer) {
          // Reset before the break, so only one answer is lost and a second try gets through.
          losesAnswer = false;
          return socket?.terminate();
        }
        return send({
          type: 'folder_added',
          data: { request_id: frame.data.request_id, source_id: 'src_1' },
        });
      case 'result': {
        const { call_id } = frame.data;
        // A result that nobody waits for is confirmed as well, so a machine that sends one twice
        // gets `result_kept` both times.
        waiting.get(call_id)?.settle(frame.data);
        waiting.delete(call_id);
        return send({ type: 'result_kept', data: { call_id } });
      }
      case 'ping':
        return send({ type: 'pong' });
      default:
    }
  }

  // Port 0 lets the system pick a free one, so services can run side by side. Its number is known
  // only after `listening`.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');

  /** Calls a tool. `id` is there at once, the result later. */
  function startCall<Op extends MachineOp>(
    session_id: string,
    op: Op,
    input: MachineTools[Op]['input'],
    secrets?: Record<string, string>,
  ) {
    calls += 1;
    const call_id = `call_${calls}`;
    const { promise: result, resolve: settle } = Promise.withResolvers<MachineResult>();
    // Entered before the call is sent. Without a connection the call isn't lost from here: it
    // stays in `waiting`, and the next `link_opened` of its session names it.
    waiting.set(call_id, { session: session_id, settle });
    const data = { call_id, session_id, op, input, secrets };
    socket?.send(JSON.stringify({ type: 'call', data }));
    return { id: call_id, result };
  }

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    sessions,
    secrets,
    tokens,
    frames,
    send,
    startCall,
    async call<Op extends MachineOp>(
      session: string,
      op: Op,
      input: MachineTools[Op]['input'],
      secrets?: Record<string, string>,
    ) {
      // Takes off the id and the duration, so a test can compare the outcome alone. Waits for as
      // long as no result comes.
      const {
        call_id: _id,
        duration_ms: _duration,
        ...result
      } = await startCall(session, op, input, secrets).result;
      return result as typeof result & { output?: MachineTools[Op]['output'] };
    },
    closeLink: (session_id: string, reason: LinkEndReason) =>
      send({ type: 'link_closed', data: { session_id, reason } }),
    // Breaks off without a closing handshake. Open calls stay in `waiting`, so they can still be
    // answered over a new connection.
    cut: () => socket?.terminate(),
    /** As after a restart. */
    forgetCalls: () => waiting.clear(),
    /** The connection breaks after the next folder is added, before the answer. */
    loseAnswer(): void {
      losesAnswer = true;
    },
    /** From now on it knows this computer by another id alone. */
    renameDevice(id: string): void {
      deviceId = id;
    },
    /** The connection stands, but nothing comes through. */
    fallSilent(silent: boolean): void {
      isSilent = silent;
    },
    close: (): void => {
      // Upgraded sockets are not among those that `closeAllConnections` ends, so they are broken
      // off first.
      for (const client of sockets.clients) client.terminate();
      server.closeAllConnections();
      server.close();
    },
  };
}
