import type { EventSource, Preventable } from './events.ts';
import type { Page } from './page.ts';

/** A native window with one page, and views that lie above that page. */
export interface AppWindow extends EventSource<WindowEvents> {
  readonly page: Page;
  readonly views: readonly View[];
  readonly destroyed: boolean;
  readonly state: WindowState;
  /** Whether its buttons lie over the page, where `windowButtons` wants them. */
  readonly hasInnerButtons: boolean;
  show: () => void;
  hide: () => void;
  focus: () => void;
  minimize: () => void;
  /** From minimised to what it was. */
  restore: () => void;
  maximize: () => void;
  unmaximize: () => void;
  setFullScreen: (on: boolean) => void;
  /** As the window's close button: asks `close` first. */
  close: () => void;
  /** Invisible until `setVisible`. Throws without `features.previewViews`. */
  addView: (options: { partition: string }) => View;
  /** The index of the pressed button. No page can cover, press or forge the box. */
  ask: (question: Question) => Promise<number>;
  /** Null when cancelled. Lets the user make a folder. */
  pickFolder: (options?: FolderOptions) => Promise<string | null>;
}

export interface WindowOptions {
  partition: string;
  /** Of the page area, without the system's title bar. */
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  /** Shows until the page has drawn. */
  background?: string;
  /** File of the script that meets the page's scripts with `shellBridge` in hand: see `bridge.ts`. */
  bridgeScript?: string;
  /** macOS: hides the title bar and puts the window's buttons there. */
  windowButtons?: { x: number; y: number };
}

export interface WindowState {
  readonly visible: boolean;
  readonly focused: boolean;
  readonly minimized: boolean;
  readonly maximized: boolean;
  readonly fullScreen: boolean;
}

export interface WindowEvents {
  /** The page has drawn for the first time, so `show` shows no empty window. */
  'ready-to-show': void;
  show: void;
  hide: void;
  focus: void;
  blur: void;
  maximize: void;
  unmaximize: void;
  'enter-full-screen': void;
  'leave-full-screen': void;
  /** The user, the host or `quit` wants the window closed. Prevented, it stays. */
  close: Preventable;
  closed: void;
}

/** A page of its own above the window's page, out of that page's reach. */
export interface View {
  readonly page: Page;
  /** In pixels of the window's page area. */
  setBounds: (bounds: Bounds) => void;
  setVisible: (on: boolean) => void;
  destroy: () => void;
}

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Question {
  kind: 'info' | 'question' | 'warning';
  message: string;
  detail?: string;
  buttons: readonly string[];
  /** What Enter presses. */
  defaultButton: number;
  /** What Escape and closing the box mean. */
  cancelButton: number;
  /** Takes the box away when it aborts, as if somebody had closed it. */
  signal?: AbortSignal;
}

export interface FolderOptions {
  title?: string;
  /** What picking a folder means. It always shows, if need be in a box before the picker. */
  message?: string;
  buttonLabel?: string;
  /** Of the box before the picker. The system's own word without it. */
  cancelLabel?: string;
}
