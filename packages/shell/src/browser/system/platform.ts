import type { Notifications, System, Tray, TrayOptions } from '../../system.ts';
import type { FolderOptions } from '../../window.ts';

/** What each operating system does in its own way. */
export interface Platform {
  openExternal: (url: string) => Promise<void>;
  openFile: (file: string) => Promise<void>;
  showFile: (file: string) => Promise<void>;
  /** `explain` shows the message by itself, for pickers without room for it. False: cancelled. */
  pickFolder: (options: FolderOptions, explain: () => Promise<boolean>) => Promise<string | null>;
  /** In a box of the system's own, for an app that has no window. Fails where there is none. */
  showError: (title: string, text: string) => Promise<void>;
  readonly notifications: Notifications;
  hasTrayArea: System['hasTrayArea'];
  createTray: (options: TrayOptions) => Tray;
  /** PNG of the whole screen, where only the desktop itself can take it; else undefined. */
  captureScreen?: () => Promise<Uint8Array | null | undefined>;
  registerScheme: (scheme: string) => Promise<void>;
}

/** For a picker with a single text. */
export function promptOf({ title, message }: FolderOptions): string {
  return [title, message].filter(Boolean).join('\n');
}

export interface PlatformOptions {
  /** Names the program among others, as in "example.tolvenar.cloud". */
  appId: string;
  name: () => string;
  /** PNG file. */
  icon: string;
  /** What starts this app: a program and its arguments. */
  command: readonly string[];
  /** Class of the app's windows. */
  windowClass: string;
  /** Runs a script in a document that only the runtime reaches. Rejects without a window. */
  evaluate: (expression: string) => Promise<unknown>;
}
