import type { AttachmentUpload } from '@qd/contracts/upload.ts';

/** The records that cross between host and page. They are plain data: copied, never shared. */

export interface AppInfo {
  version: string;
  /** `darwin`, `win32` or `linux` in the desktop app, `web` in a browser. */
  platform: string;
  arch?: string;
  languages: string[];
  terms?: { fileManager: 'finder' | 'explorer'; trayArea: 'menuBar' | 'notificationArea' };
  versionLabel?: string;
  site?: { apiBase: string; legal: { terms: string; privacy: string } };
  /** The host can lay views of its own over the page. */
  previewViews?: boolean;
}

export interface SystemPrefs {
  keepInMenuBar: boolean;
  defaultRunLocation: 'auto' | 'cloud';
  autoCheckUpdates: boolean;
  autoDownloadUpdates: boolean;
}

export interface SystemPrefsHere extends SystemPrefs {
  /** Whether the system has a place where `keepInMenuBar` can keep the app. */
  hasTrayArea: boolean;
}

export interface WindowState {
  focused: boolean;
  maximized: boolean;
  fullscreen: boolean;
  /** Where macOS draws the window's own buttons; null where the page needn't make room. */
  trafficLights: Rect | null;
}

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export type UpdateStatus =
  | { state: 'idle' | 'checking' | 'not-available' }
  | { state: 'available' | 'required'; version: string }
  | { state: 'downloading'; version: string; percent: number; bytesPerSecond?: number }
  | { state: 'downloaded'; version: string; restart?: 'restarting' }
  | { state: 'downloaded'; version: string; restart: 'waiting'; waitingFor: string[] }
  | { state: 'error'; message: string; during: 'check' | 'download' | 'install' }
  /** `downloadUrl`: where the user gets the installer by hand. */
  | { state: 'error'; message: string; during: 'prepare'; downloadUrl?: string };

/** Where the local execution program stands. */
export type HelperStatus =
  | { state: 'stopped' | 'starting' | 'restarting' | 'unavailable' }
  | { state: 'started'; version?: string }
  | { state: 'crashed'; error: string };

export interface HelperEvent {
  type: string;
  data: unknown;
}

export interface LocalFolderPick {
  token: string;
  name: string;
  pathHash: string;
}

export interface StagedImport {
  token: string;
  byteSize: number;
  sha256: string;
  originalSessionId: string;
  redactHits: number;
  format: 'claude_jsonl' | 'cshare';
}

/** A transfer that never reached its address. `httpStatus` 0 means that there was no answer. */
export interface TransferFailure {
  ok: false;
  failure: { httpStatus: number; body?: unknown };
}

export type ImportUploadResult = { ok: true; status: number; importId: string } | TransferFailure;
export type UploadResult =
  | { ok: true; status: number; upload: Partial<Omit<AttachmentUpload, 'upload_url'>> }
  | TransferFailure;

export interface FileStat {
  path: string;
  size: number;
  isDir: boolean;
}

export type LocalRefResult =
  | { ok: true; path: string }
  | { ok: false; reason: 'no_path' | 'not_here' | 'no_folder' | 'outside' };

export type LocalCopyResult =
  | { ok: true; path: string; copied: boolean }
  | {
      ok: false;
      reason:
        | 'busy'
        | 'no_path'
        | 'not_file'
        | 'not_here'
        | 'no_folder'
        | 'too_large'
        | 'cancelled'
        | 'no_space'
        | 'io';
    };

export type ScreenCaptureResult =
  | { ok: true; data: Uint8Array; type: 'image/png' | 'image/jpeg' }
  | { ok: false; reason: 'cancelled' | 'failed' };

export type NotifyPermission = 'default' | 'granted' | 'denied';

export interface NotifyRequest {
  title: string;
  body?: string;
  sessionId?: string;
  tag?: string;
  route?: string;
}

export type ConnectorCallback = { provider: string } & (
  | { status: 'connected' }
  | { status: 'pending'; finish?: string }
  | { status: 'error'; reason: string }
);

export type SignInResult =
  | { ok: true; userId: string }
  | { ok: false; reason: 'cancelled' | 'timeout' | 'denied' }
  | { ok: false; reason: 'error'; message: string };

export type PreviewEvent = { tabId: string } & (
  | { type: 'navigated' | 'loadFailed'; url: string }
  | { type: 'title'; title: string }
  | { type: 'crashed' }
);

/** `ratio` runs from 0 to 1, and is 1 only once the transfer has succeeded. */
export interface TransferProgress {
  id: string;
  ratio: number;
}

export interface QuitRequest {
  sessionIds: string[];
}
