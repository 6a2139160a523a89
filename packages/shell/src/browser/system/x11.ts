/*
 * Speaks the X11 protocol over the server's local socket, just enough to list a process's windows
 * and to map or unmap one. The greeting goes first, and no request is sent until the server's
 * answer has given the root window. After that requests are numbered, and a reply finds its
 * promise in `waiting` by that number. Incoming bytes gather in `unread` until a packet is
 * complete.
 */
import { readFileSync } from 'node:fs';
import net from 'node:net';
import { homedir } from 'node:os';
import path from 'node:path';

/** What the X window system can do and the browser can't: take a window off the screen. */
export interface X11 {
  /** The windows that a process has open. */
  windowsOf: (pid: number) => Promise<number[]>;
  /**
   * Sends the request and returns at once; an error the server reports for it is dropped.
   */
  setMapped: (window: number, on: boolean) => void;
}

/** Kinds of request, by the numbers that the protocol has for them. */
const MAP_WINDOW = 8;
const UNMAP_WINDOW = 10;
const INTERN_ATOM = 16;
const GET_PROPERTY = 20;

const REPLY = 1;
const ERROR = 0;
const PACKET_BYTES = 32;
const COOKIE = 'MIT-MAGIC-COOKIE-1';

/** Null where there is no X server on this computer. */
export async function connectX11(env: NodeJS.ProcessEnv = process.env): Promise<X11 | null> {
  // Only a display on this computer matches: ":1" and "unix:1.0" give "1", while "host:0" gives
  // null.
  const display = /^(?:unix)?:(\d+)/.exec(env.DISPLAY ?? '')?.[1];
  if (display === undefined) return null;
  const socket = net.connect(`/tmp/.X11-unix/X${display}`);
  // Without a use for it, it must not keep the process alive.
  socket.unref();
  try {
    return await talk(socket, readCookie(display, env));
  } catch {
    socket.destroy();
    return null;
  }
}

async function talk(socket: net.Socket, cookie: Buffer): Promise<X11> {
  const greeted = Promise.withResolvers<number>();
  const waiting = new Map<number, PromiseWithResolvers<Buffer>>();
  let root: number | null = null;
  let sequence = 0;
  let unread = Buffer.alloc(0);

  // Once greeted, a later error changes nothing here, but without a listener Node would throw it.
  // The close that follows rejects what still waits.
  socket.on('error', greeted.reject);
  socket.on('close', () => {
    for (const { reject } of waiting.values()) reject(new Error('The X server is gone.'));
  });
  socket.on('data', (chunk) => {
    unread = Buffer.concat([unread, chunk]);
    for (let packet = next(); packet; packet = next()) receive(packet);
  });

  /** The greeting and replies may be longer than other packets, which all have one size. */
  function next(): Buffer | null {
    // Both kinds of length lie in the first 8 bytes. They count units of 4 bytes: a reply with 3
    // of them beyond its fixed part is 32 + 12 = 44 bytes long.
    if (unread.length < 8) return null;
    const length =
      root === null
        ? 8 + unread.readUInt16LE(6) * 4
        : PACKET_BYTES + (unread[0] === REPLY ? unread.readUInt32LE(4) * 4 : 0);
    if (unread.length < length) return null;
    const packet = unread.subarray(0, length);
    unread = unread.subarray(length);
    return packet;
  }

  function receive(packet: Buffer): void {
    if (root === null) {
      if (packet[0] !== 1) return greeted.reject(new Error('The X server refuses.'));
      // The first screen follows the 40 fixed bytes, the vendor's name and 8 bytes for each pixel
      // format, and begins with its root window. With a 20-byte name and 7 formats that is at 40 +
      // 20 + 56 = 116.
      const vendorBytes = padded(packet.readUInt16LE(24));
      const formatBytes = packet[29]! * 8;
      root = packet.readUInt32LE(40 + vendorBytes + formatBytes);
      return greeted.resolve(root);
    }
    if (packet[0] !== REPLY && packet[0] !== ERROR) return;
    const answered = packet.readUInt16LE(2);
    // A request sent without `ask` isn't in the map, so its error ends here.
    const request = waiting.get(answered);
    waiting.delete(answered);
    if (packet[0] === REPLY) request?.resolve(packet);
    else request?.reject(new Error(`The X server reports error ${packet[1]}.`));
  }

  function send(kind: number, body: Buffer): void {
    const head = Buffer.from([kind, 0, 0, 0]);
    // The length counts the head too, in units of 4 bytes, so the body must be padded.
    head.writeUInt16LE(1 + body.length / 4, 2);
    // Replies carry 16 bits of the number, so it wraps: 65535 is followed by 0.
    sequence = (sequence + 1) % 0x10000;
    socket.write(Buffer.concat([head, body]));
  }

  function ask(kind: number, body: Buffer): Promise<Buffer> {
    send(kind, body);
    const answer = Promise.withResolvers<Buffer>();
    // Nothing is awaited since `send`, so `sequence` is still the number of this request.
    waiting.set(sequence, answer);
    return answer.promise;
  }

  async function atom(name: string): Promise<number> {
    const text = Buffer.alloc(padded(name.length));
    text.write(name);
    const length = Buffer.alloc(4);
    length.writeUInt16LE(name.length);
    return (await ask(INTERN_ATOM, Buffer.concat([length, text]))).readUInt32LE(8);
  }

  /** A property's value as a list of numbers. */
  async function numbers(window: number, property: number): Promise<number[]> {
    const anyType = 0;
    const [start, length] = [0, 1024];
    const reply = await ask(GET_PROPERTY, words(window, property, anyType, start, length));
    // A window without the property gives a count of 0 and thus an empty list.
    const count = reply.readUInt32LE(16);
    return Array.from({ length: count }, (_, i) => reply.readUInt32LE(PACKET_BYTES + i * 4));
  }

  socket.write(greeting(cookie));
  const rootWindow = await greeted.promise;
  const [clientList, pidProperty] = await Promise.all([
    atom('_NET_CLIENT_LIST'),
    atom('_NET_WM_PID'),
  ]);

  return {
    async windowsOf(pid) {
      const windows = await numbers(rootWindow, clientList);
      const pids = await Promise.all(windows.map(async (window) => numbers(window, pidProperty)));
      return windows.filter((_, index) => pids[index]?.[0] === pid);
    },
    setMapped: (window, on) => send(on ? MAP_WINDOW : UNMAP_WINDOW, words(window)),
  };
}

function greeting(cookie: Buffer): Buffer {
  const head = Buffer.alloc(12);
  head.write('l');
  head.writeUInt16LE(11, 2);
  const name = cookie.length > 0 ? COOKIE : '';
  head.writeUInt16LE(name.length, 6);
  head.writeUInt16LE(cookie.length, 8);
  const body = Buffer.alloc(padded(name.length) + padded(cookie.length));
  body.write(name);
  cookie.copy(body, padded(name.length));
  return Buffer.concat([head, body]);
}

/** What lets a program of this user in; empty where the server asks for nothing. */
function readCookie(display: string, env: NodeJS.ProcessEnv): Buffer {
  let file: Buffer;
  try {
    file = readFileSync(env.XAUTHORITY ?? path.join(homedir(), '.Xauthority'));
  } catch {
    return Buffer.alloc(0);
  }
  for (let start = 0; start < file.length;) {
    // Skips the address family. Four fields follow, each after its length in two big-endian bytes;
    // a file cut short makes the read throw, and connectX11 then gives null.
    start += 2;
    const [, number, name, data] = Array.from({ length: 4 }, () => {
      const length = file.readUInt16BE(start);
      start += 2 + length;
      return file.subarray(start - length, start);
    });
    // An entry with no number is for every display.
    const isForDisplay = number!.length === 0 || number!.toString() === display;
    if (isForDisplay && name!.toString() === COOKIE) return data!;
  }
  return Buffer.alloc(0);
}

function words(...values: number[]): Buffer {
  const buffer = Buffer.alloc(values.length * 4);
  values.forEach((value, index) => buffer.writeUInt32LE(value, index * 4));
  return buffer;
}

function padded(length: number): number {
  return Math.ceil(length / 4) * 4;
}
