import type { PersistedEvent } from '@qd/contracts/events.ts';
import type {
  ClientFrame,
  FetchMessagesResponse,
  HistoryWindowRequest,
  WsSession,
} from '@qd/contracts/realtime.ts';
import type { Scheduler, SocketFactory } from '../runtime.ts';
import { createFakeSockets, type FakeSocket } from './fakeSocket.ts';
import { fakeEvent } from './fixtures.ts';

export interface FakeRealtimeService {
  socket: SocketFactory;
  fetchSince: (sessionId: string, sinceSeq: number) => Promise<FetchMessagesResponse>;
  fetchWindow: (sessionId: string, request: HistoryWindowRequest) => Promise<FetchMessagesResponse>;
  /** The log of the one session `s1`. */
  readonly log: readonly PersistedEvent[];
  /** Stores an event and sends it to whoever follows the session, unless it gets lost. */
  append: (fate?: 'sent' | 'lost') => void;
  /** Sends the last events once more. */
  repeat: (count: number) => void;
  /** Leaves a hole in the numbering that nothing will ever fill. */
  skipSeq: () => void;
  disconnect: (code: number) => void;
  /** How the next history requests fare. */
  history: { delayMs: number; failure: Error | undefined };
}

const PAGE_SIZE = 4;

/** A service with one session, whose lines lose, repeat and delay what the test wants. */
export function createFakeRealtimeService(
  scheduler: Pick<Scheduler, 'setTimeout'>,
): FakeRealtimeService {
  const log: PersistedEvent[] = [];
  const history: FakeRealtimeService['history'] = { delayMs: 0, failure: undefined };
  const followers = new Set<FakeSocket>();
  let lastSeq = 0;

  const sockets = createFakeSockets((socket, frame) => {
    if (frame.type === 'connect') socket.send({ type: 'connected' });
    if (frame.type === 'ping') socket.send({ type: 'pong' });
    if (frame.type === 'unsubscribe') followers.delete(socket);
    if (frame.type === 'subscribe') follow(socket, frame);
  });

  function follow(socket: FakeSocket, frame: ClientFrame & { type: 'subscribe' }): void {
    followers.add(socket);
    const [position] = frame.data.subscriptions as WsSession[];
    for (const event of log) if (event.seq > (position?.since_seq ?? 0)) send(socket, event);
  }

  function send(socket: FakeSocket, event: PersistedEvent): void {
    socket.send({ type: 'event', data: event });
  }

  /** Answers with what is stored now, later. */
  function answer(page: FetchMessagesResponse): Promise<FetchMessagesResponse> {
    const { delayMs, failure } = history;
    return new Promise((resolve, reject) => {
      scheduler.setTimeout(() => (failure ? reject(failure) : resolve(page)), delayMs);
    });
  }

  return {
    socket(url, handlers) {
      const socket = sockets.factory(url, handlers);
      const { latest } = sockets;
      scheduler.setTimeout(() => latest.open(), 1);
      return socket;
    },
    fetchSince(_sessionId, sinceSeq) {
      const later = log.filter(({ seq }) => seq > sinceSeq);
      const messages = later.slice(0, PAGE_SIZE).toReversed();
      return answer({ messages, has_more: later.length > PAGE_SIZE });
    },
    fetchWindow(_sessionId, request) {
      const end = 'tail' in request ? Infinity : request.before_seq;
      const earlier = log.filter(({ seq }) => seq < end);
      const messages = earlier.slice(-PAGE_SIZE);
      return answer({
        messages,
        has_more: false,
        has_more_before: earlier.length > PAGE_SIZE,
        min_seq: messages[0]?.seq,
        window_max_seq: lastSeq,
      });
    },
    log,
    append(fate = 'sent') {
      lastSeq += 1;
      const event = fakeEvent(lastSeq, 'message', { text: `${lastSeq}` });
      log.push(event);
      if (fate === 'sent') for (const socket of followers) send(socket, event);
    },
    repeat(count) {
      for (const event of log.slice(-count)) for (const socket of followers) send(socket, event);
    },
    skipSeq() {
      lastSeq += 1;
    },
    disconnect(code) {
      followers.clear();
      sockets.all.at(-1)?.close(code);
    },
    history,
  };
}
