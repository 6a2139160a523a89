import type { ClientFrame, ServerFrame } from '@qd/contracts/realtime.ts';
import type { SocketFactory } from '../runtime.ts';

/** The service's end of one socket, played by the test. */
export interface FakeSocket {
  readonly url: string;
  /** What the client sent, oldest first. */
  readonly sent: readonly ClientFrame[];
  /** How the client closed it. */
  readonly closed: { code: number; reason: string } | undefined;
  /** Lets the socket open; the client then sends `connect`. */
  open: () => void;
  /** Opens the socket and completes the handshake. */
  accept: (data?: { heartbeat_interval_ms?: number }) => void;
  /** A text is sent as it is. */
  send: (frame: ServerFrame | string) => void;
  close: (code?: number, reason?: string) => void;
}

export interface FakeSockets {
  factory: SocketFactory;
  /** Every socket that the client has opened, oldest first. */
  readonly all: readonly FakeSocket[];
  readonly latest: FakeSocket;
}

/** A network whose sockets do only what the test says. `onSend` lets a fake service answer. */
export function createFakeSockets(
  onSend: (socket: FakeSocket, frame: ClientFrame) => void = () => {},
): FakeSockets {
  const all: FakeSocket[] = [];

  const factory: SocketFactory = (url, handlers) => {
    let state: 'connecting' | 'open' | 'closed' = 'connecting';
    const sent: ClientFrame[] = [];
    let closed: FakeSocket['closed'];

    function end(code: number, reason: string): void {
      if (state === 'closed') return;
      state = 'closed';
      handlers.onClose({ code, reason, wasClean: code === 1000 });
    }

    const socket: FakeSocket = {
      url,
      sent,
      get closed() {
        return closed;
      },
      open() {
        if (state !== 'connecting') return;
        state = 'open';
        handlers.onOpen();
      },
      accept(data) {
        socket.open();
        socket.send({ type: 'connected', data });
      },
      send(frame) {
        if (state !== 'open') return;
        handlers.onMessage(typeof frame === 'string' ? frame : JSON.stringify(frame));
      },
      close: (code = 1006, reason = '') => end(code, reason),
    };
    all.push(socket);

    return {
      send(text) {
        if (state !== 'open') throw new Error('The socket is not open');
        const frame = JSON.parse(text) as ClientFrame;
        sent.push(frame);
        onSend(socket, frame);
      },
      close(code, reason) {
        closed ??= { code, reason };
        // As in a page, the event comes after the call.
        void Promise.resolve().then(() => end(code, reason));
      },
    };
  };

  return {
    factory,
    all,
    get latest() {
      const socket = all.at(-1);
      if (!socket) throw new Error('No socket was opened');
      return socket;
    },
  };
}
