import type { Emitter } from '../../emitter.ts';
import type { AppWindow, WindowEvents, WindowOptions, WindowState } from '../../window.ts';
import { HIDDEN_WINDOW, stateEvents } from '../../windowState.ts';
import type { Connection, Session } from '../protocol.ts';
import type { Point } from '../system/screen.ts';

/** The window once the browser has it. */
export interface ControlledWindow {
  connection: Connection;
  windowId: number;
  /** Of its own document. */
  session: Session;
  /** Takes it off the screen and back. Null: it can only be minimised. */
  setHidden: ((isHidden: boolean) => void) | null;
}

type Commands = Pick<
  AppWindow,
  'show' | 'hide' | 'focus' | 'minimize' | 'restore' | 'maximize' | 'unmaximize' | 'setFullScreen'
>;

/** What the host wants of a window and what the user does to it, as one state. */
export interface WindowControl {
  readonly state: WindowState;
  /** The host has taken it off the screen. */
  readonly isHidden: boolean;
  readonly commands: Commands;
  /** What was asked until now is done now. A window that takes another's place first becomes as that was. */
  attach: (window: ControlledWindow) => void;
  /** The browser has gone; another window will take this one's place. */
  detach: () => void;
  end: () => void;
  /** Its middle on the screen. */
  centre: () => Promise<Point>;
  /** A document in the window has got or lost the focus. */
  setFocused: (document: object, on: boolean) => void;
  /** Size or state may have changed. */
  onResize: () => void;
  onVisible: (isVisible: boolean) => void;
}

type NativeState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

/** Focus passes from one page of the window to the next: only then is it clear that none has it. */
const FOCUS_SETTLE_MS = 150;
/** Until then the user may still be dragging the border. */
const RESIZE_SETTLE_MS = 250;

export function createWindowControl(
  events: Emitter<WindowEvents>,
  { minWidth = 0, minHeight = 0 }: WindowOptions,
): WindowControl {
  const focused = new Set<object>();
  let attached = Promise.withResolvers<ControlledWindow>();
  let lastCommand: Promise<unknown> = Promise.resolve();
  let state = HIDDEN_WINDOW;
  /** Of the window in its normal state, once that has changed. */
  let size: { width?: number; height?: number } | null = null;
  let isHidden = false;
  let isEnded = false;
  let resizeTimer: NodeJS.Timeout | undefined;

  function change(next: Partial<WindowState>): void {
    if (isEnded) return;
    const before = state;
    state = { ...state, ...next };
    for (const event of stateEvents(before, state)) events.emit(event);
  }

  /** Commands wait for the window and for each other. They fail only when it has gone. */
  function command(run: (window: ControlledWindow) => Promise<unknown>): void {
    if (isEnded) return;
    lastCommand = lastCommand.then(async () => run(await attached.promise)).catch(() => {});
  }

  async function readState({ connection, windowId }: ControlledWindow): Promise<void> {
    // Off the screen it has no state. It will be again what it was.
    if (isHidden) return;
    const { bounds } = await connection.send('Browser.getWindowBounds', { windowId });
    if (bounds.windowState === 'normal') size = { width: bounds.width, height: bounds.height };
    const isMinimized = bounds.windowState === 'minimized';
    change({
      minimized: isMinimized,
      // Minimised, it keeps what it will be again.
      maximized: isMinimized ? state.maximized : bounds.windowState === 'maximized',
      fullScreen: isMinimized ? state.fullScreen : bounds.windowState === 'fullscreen',
    });
  }

  async function setNativeState(window: ControlledWindow, wanted: NativeState): Promise<void> {
    const { connection, windowId } = window;
    const set = (windowState: NativeState) =>
      connection.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
    const { bounds } = await connection.send('Browser.getWindowBounds', { windowId });
    if (bounds.windowState === wanted) return;
    // The browser knows no way from one special state to another.
    if (bounds.windowState !== 'normal' && wanted !== 'normal') await set('normal');
    await set(wanted);
    await readState(window);
  }

  async function hide(window: ControlledWindow): Promise<void> {
    isHidden = true;
    if (window.setHidden) window.setHidden(true);
    else await setNativeState(window, 'minimized');
  }

  async function restoreState(window: ControlledWindow): Promise<void> {
    const { fullScreen, maximized } = state;
    await setNativeState(window, fullScreen ? 'fullscreen' : maximized ? 'maximized' : 'normal');
  }

  /** The browser that takes a crashed one's place opens the window as if it were the first. */
  async function makeAsBefore(window: ControlledWindow): Promise<void> {
    const { connection, windowId } = window;
    // One that opens maximised has no size of its own.
    if (size) connection.tell('Browser.setWindowBounds', { windowId, bounds: size });
    if (isHidden) await hide(window);
    else if (state.minimized) await setNativeState(window, 'minimized');
    else if (state.maximized || state.fullScreen) await restoreState(window);
  }

  /** The window system isn't told of a least size, so a smaller window is put back to it. */
  async function keepLeastSize(window: ControlledWindow): Promise<void> {
    const { connection, windowId, session } = window;
    if (state.minimized || state.maximized || state.fullScreen) return;
    const { cssLayoutViewport: page } = await session.send('Page.getLayoutMetrics');
    const width = Math.max(minWidth, page.clientWidth);
    const height = Math.max(minHeight, page.clientHeight);
    if (width === page.clientWidth && height === page.clientHeight) return;
    await connection.send('Browser.setContentsSize', { windowId, width, height });
  }

  const commands: Commands = {
    show: () =>
      command(async (window) => {
        if (isHidden) {
          isHidden = false;
          window.setHidden?.(false);
          await restoreState(window);
        }
        change({ visible: true, focused: focused.size > 0 });
      }),
    hide: () =>
      command(async (window) => {
        await hide(window);
        change({ visible: false, focused: false });
      }),
    focus: () => command(({ session }) => session.send('Page.bringToFront')),
    minimize: () => command((window) => setNativeState(window, 'minimized')),
    restore: () =>
      command(async (window) => {
        if (state.minimized) await setNativeState(window, 'normal');
      }),
    maximize: () => command((window) => setNativeState(window, 'maximized')),
    unmaximize: () =>
      command(async (window) => {
        if (state.maximized) await setNativeState(window, 'normal');
      }),
    setFullScreen: (on) =>
      command(async (window) => {
        if (on !== state.fullScreen) await setNativeState(window, on ? 'fullscreen' : 'normal');
      }),
  };

  return {
    get state() {
      return state;
    },
    get isHidden() {
      return isHidden;
    },
    commands,
    attach(window) {
      const { resolve } = attached;
      // It fails only when the window has gone, and then the next one takes over.
      const done = () => resolve(window);
      makeAsBefore(window).then(done, done);
    },
    detach() {
      // Commands that still wait for this window are for the next one.
      const next = Promise.withResolvers<ControlledWindow>();
      attached.resolve(next.promise);
      attached = next;
      focused.clear();
    },
    end() {
      isEnded = true;
      state = HIDDEN_WINDOW;
      clearTimeout(resizeTimer);
    },
    async centre() {
      const { connection, windowId } = await attached.promise;
      const { bounds } = await connection.send('Browser.getWindowBounds', { windowId });
      const { left = 0, top = 0, width = 0, height = 0 } = bounds;
      return { x: Math.round(left + width / 2), y: Math.round(top + height / 2) };
    },
    setFocused(document, on) {
      if (on) {
        focused.add(document);
        // A page that runs on in a hidden window takes itself for focused.
        if (state.visible) change({ focused: true });
        return;
      }
      focused.delete(document);
      setTimeout(() => {
        if (focused.size === 0) change({ focused: false });
      }, FOCUS_SETTLE_MS).unref();
    },
    onResize() {
      clearTimeout(resizeTimer);
      resizeTimer = setTimeout(() => command(keepLeastSize), RESIZE_SETTLE_MS).unref();
      command(readState);
    },
    onVisible(isVisible) {
      // Brought back by its entry in the task bar.
      if (isVisible && isHidden) commands.show();
      command(readState);
    },
  };
}
