/** The parts of noVNC's client that the page uses. */
interface RemoteScreen extends EventTarget {
  focus: () => void;
  viewOnly: boolean;
  scaleViewport: boolean;
  background: string;
}

export interface ViewerOptions {
  /** Of the address at which the picture streams. */
  path: string;
  hasControl: boolean;
  /** How long control lasts without any input. */
  idleMs: number;
  idleCode: number;
}

/**
 * Shows a remote screen and tells the window around it what becomes of the stream. A stream that the
 * service ends carries the message in its close reason. The browser gets this function's source: it
 * must stand alone.
 */
export function viewer(
  Screen: new (target: Element, channel: WebSocket, options: object) => RemoteScreen,
  { path, hasControl, idleMs, idleCode }: ViewerOptions,
): void {
  const socket = new WebSocket(new URL(path, location.href.replace(/^http/, 'ws')));
  const tell = (message: unknown) => parent.postMessage(message, '*');

  // Comes before the client's own listener, which clears the picture.
  socket.addEventListener('close', ({ reason }) => {
    const canvas = document.querySelector('canvas');
    if (canvas?.width) document.body.style.backgroundImage = `url(${canvas.toDataURL()})`;
    if (isIdle) tell({ action: 'idle_session_timeout' });
    else tell(reason ? JSON.parse(reason) : { qd: 'desktop', state: 'unavailable' });
  });

  const screen = new Screen(document.body, socket, { shared: true });
  screen.viewOnly = !hasControl;
  screen.scaleViewport = true;
  // The last picture shows until the stream draws.
  screen.background = 'transparent';
  screen.addEventListener('connect', () => {
    tell({ action: 'connection_state', value: 'connected' });
  });

  let isIdle = false;
  let idleTimer: number | undefined;
  function waitForInput(): void {
    clearTimeout(idleTimer);
    idleTimer = window.setTimeout(() => {
      isIdle = true;
      socket.close(idleCode);
    }, idleMs);
  }
  if (!hasControl) return;
  waitForInput();
  // The page around can give the focus to this one only as a whole, and sees none of its keys.
  addEventListener('focus', () => screen.focus());
  screen.addEventListener('connect', () => {
    if (document.hasFocus()) screen.focus();
  });
  addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Home' || !event.ctrlKey || !event.altKey) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      tell({ qd: 'desktop', action: 'leave_keyboard' });
    },
    { capture: true },
  );
  for (const type of ['keydown', 'pointerdown', 'pointermove', 'wheel']) {
    addEventListener(type, waitForInput, { capture: true, passive: true });
  }
}
