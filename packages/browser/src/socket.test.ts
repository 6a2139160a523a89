import type { SocketHandlers } from '@qd/core/runtime.ts';
import { expect, it, vi } from 'vitest';
import { createSocketFactory } from './socket.ts';

class FakeWebSocket extends EventTarget {
  static readonly OPEN = 1;
  static last: FakeWebSocket;
  binaryType = 'blob';
  readyState = 0;
  send = vi.fn();
  close = vi.fn();

  constructor() {
    super();
    FakeWebSocket.last = this;
  }
}

function openSocket() {
  const handlers = {
    onOpen: vi.fn(),
    onMessage: vi.fn(),
    onClose: vi.fn(),
  } satisfies SocketHandlers;
  const connect = createSocketFactory(FakeWebSocket as unknown as typeof WebSocket);
  return { socket: connect('ws://service/v1/ws', handlers), native: FakeWebSocket.last, handlers };
}

it('hands over text and binary messages as text', () => {
  const { native, handlers } = openSocket();
  const message = (data: unknown) => native.dispatchEvent(new MessageEvent('message', { data }));
  message('你好');
  message(new TextEncoder().encode('世界').buffer);
  message({ other: true });

  expect(native.binaryType).toBe('arraybuffer');
  expect(handlers.onMessage.mock.calls).toEqual([['你好'], ['世界']]);
});

it('refuses to send unless it is open', () => {
  const { socket, native } = openSocket();
  for (const readyState of [0, 2, 3]) {
    native.readyState = readyState;
    expect(() => socket.send('ack')).toThrow('socket 未连接');
  }
  native.readyState = FakeWebSocket.OPEN;
  socket.send('ack');

  expect(native.send.mock.calls).toEqual([['ack']]);
});
