import type { SocketFactory } from '@qd/core/runtime.ts';

/** Opens the core's sockets with the page's WebSocket. Binary messages arrive as their text. */
export function createSocketFactory(
  WebSocketImpl: typeof WebSocket | undefined = globalThis.WebSocket,
): SocketFactory {
  return (url, { onOpen, onMessage, onClose }) => {
    if (!WebSocketImpl) throw new Error('当前环境没有 WebSocket');

    const socket = new WebSocketImpl(url);
    socket.binaryType = 'arraybuffer';
    socket.addEventListener('open', onOpen);
    socket.addEventListener('message', ({ data }) => {
      if (typeof data === 'string') onMessage(data);
      else if (data instanceof ArrayBuffer) onMessage(new TextDecoder().decode(data));
    });
    socket.addEventListener('close', ({ code, reason, wasClean }) =>
      onClose({ code, reason, wasClean }),
    );

    return {
      send(text) {
        // A closing or closed socket would drop the text without a word.
        if (socket.readyState !== WebSocketImpl.OPEN) throw new Error('socket 未连接');
        socket.send(text);
      },
      close: (code, reason) => socket.close(code, reason),
    };
  };
}
