import type { EventSource } from './events.ts';
import type { MenuItem } from './menu.ts';
import type { AppWindow } from './window.ts';

/** What the operating system does for the app. */
export interface System extends EventSource<SystemEvents> {
  /** With the program that the system has for the address. Rejects when it can't start. */
  openExternal: (url: string) => Promise<void>;
  /** With the file's default program. */
  openFile: (file: string) => Promise<void>;
  /** Selected in the file manager. */
  showFile: (file: string) => Promise<void>;
  /** PNG, or null when the clipboard holds no image. */
  clipboardImage: () => Promise<Uint8Array | null>;
  /** PNG of the display that holds the window, else of the primary one; null when there is none. */
  captureScreen: (window: AppWindow | null) => Promise<Uint8Array | null>;
  /** Null when it is no image. `quality` runs to 100. */
  toJpeg: (png: Uint8Array, quality: number) => Promise<Uint8Array | null>;
  readonly secrets: Secrets;
  readonly notifications: Notifications;
  /** Whether the system has a place for tray icons. */
  hasTrayArea: () => Promise<boolean>;
  /** Throws when the icon can't be read. */
  createTray: (options: TrayOptions) => Tray;
}

export interface SystemEvents {
  /** The computer woke from sleep. */
  resume: void;
  /** The screen was unlocked. */
  unlock: void;
}

/** Encrypts by a key in the system's key store. Asynchronous, as the user may have to unlock it. */
export interface Secrets {
  /** False where there is no key store: no other key ever takes its place. */
  available: () => Promise<boolean>;
  encrypt: (text: string) => Promise<Uint8Array>;
  /** Rejects for bytes that this key can't decrypt. */
  decrypt: (data: Uint8Array) => Promise<string>;
}

export interface Notifications {
  /** The system may have to start its own service first. */
  readonly supported: Promise<boolean>;
  /** Shows nothing yet. On macOS the first one makes the system ask the user for permission. */
  create: (options: { title: string; body?: string; silent?: boolean }) => SystemNotification;
}

export interface SystemNotification extends EventSource<NotificationEvents> {
  show: () => void;
  close: () => void;
}

export interface NotificationEvents {
  show: void;
  /** The system refused it. */
  failed: Error;
  click: void;
  close: void;
}

export interface TrayOptions {
  /** PNG file. */
  icon: string;
  /** macOS colours the icon itself. */
  template?: boolean;
  tooltip: string;
  onClick: () => void;
  menu?: readonly MenuItem[];
}

export interface Tray {
  /** Whether the system shows it. False at first, and for good where there is no place for it. */
  readonly active: boolean;
  setMenu: (items: readonly MenuItem[]) => void;
  remove: () => void;
}
