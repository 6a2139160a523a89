import type { IncomingMessage } from 'node:http';
import { connect } from 'node:net';
import { pipeline, type Duplex } from 'node:stream';
import type { DesktopPageMessage } from '@qd/contracts/desktop.ts';
import { createWebSocketStream, WebSocketServer, type WebSocket } from 'ws';
import { isOwnSocket, refuseUpgrade } from '../http/origins.ts';

/** What a stream's ticket stands for. */
export interface StreamPass {
  workspaceId: string;
  /** The grant of control that it comes with. */
  epoch?: number;
  isRelayed: boolean;
  /** What is on the screen, to show until the stream draws. */
  picture?: Promise<Buffer | undefined>;
}

export interface Stream extends StreamPass {
  socket: WebSocket;
}

export interface StreamsOptions {
  /** Uses up the ticket of an address. */
  redeem: (ticket: string) => StreamPass | undefined;
  /** Why the stream can't be had, as the page is to say it. */
  refusalOf: (pass: StreamPass) => DesktopPageMessage | undefined;
  /** The socket file of the workspace's screen. */
  fileOf: (workspaceId: string) => string | undefined;
  onTraffic: (workspaceId: string, bytes: number) => void;
  onEnd: (stream: Stream, isIdle: boolean) => void;
}

/** Free for an application's own use. */
const ENDED = 4000;
/** The page ends the stream with it when nobody has touched anything for long. */
export const IDLE = 4001;

/** Carries the pictures of the screens to the pages that show them, and their input back. */
export function createStreams(options: StreamsOptions) {
  const { redeem, refusalOf, fileOf, onTraffic, onEnd } = options;
  const server = new WebSocketServer({ noServer: true });
  const open = new Set<Stream>();

  function welcome(socket: WebSocket, ticket: string): void {
    const pass = redeem(ticket);
    const file = pass && fileOf(pass.workspaceId);
    const refusal = pass ? refusalOf(pass) : ({ qd: 'desktop', state: 'reauth' } as const);
    if (refusal || !pass || !file) return end(socket, refusal);

    const stream: Stream = { ...pass, socket };
    open.add(stream);
    socket.on('close', (code) => {
      open.delete(stream);
      onEnd(stream, code === IDLE);
    });
    const page = createWebSocketStream(socket);
    const screen = connect(file);
    screen.on('data', ({ length }) => onTraffic(pass.workspaceId, length));
    // Either end may go at any time: the page hears of it when its socket closes.
    pipeline(screen, page, () => screen.destroy());
    pipeline(page, screen, () => socket.close());
  }

  return {
    of: (workspaceId: string) => [...open].filter((stream) => stream.workspaceId === workspaceId),

    upgrade: (request: IncomingMessage, stream: Duplex, head: Buffer): void => {
      if (!isOwnSocket(request)) return refuseUpgrade(stream);
      const { searchParams } = new URL(request.url ?? '', 'http://localhost');
      server.handleUpgrade(request, stream, head, (socket) =>
        welcome(socket, searchParams.get('ticket') ?? ''),
      );
    },

    /** Ends the stream of whoever has had control; the page passes the message on. */
    endControl(workspaceId: string, message: DesktopPageMessage): void {
      for (const { socket, ...stream } of open) {
        if (stream.workspaceId === workspaceId && stream.epoch !== undefined) end(socket, message);
      }
    },

    close(): void {
      for (const { socket } of open) socket.terminate();
    },
  };
}

/** The page passes the reason on to the window around it. */
function end(socket: WebSocket, message?: DesktopPageMessage): void {
  socket.close(ENDED, message && JSON.stringify(message));
}
