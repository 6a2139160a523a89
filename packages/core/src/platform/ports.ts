import type { AttachmentCreate } from '@qd/contracts/upload.ts';
import type {
  ConnectorCallback,
  FileStat,
  LocalCopyResult,
  LocalFolderPick,
  LocalRefResult,
  NotifyPermission,
  NotifyRequest,
  PreviewEvent,
  Rect,
  ScreenCaptureResult,
  SystemPrefs,
  SystemPrefsHere,
  UpdateStatus,
  UploadResult,
  WindowState,
} from '../ipc/records.ts';
import type { AbortSignalLike } from '../runtime.ts';

/** Calls the listener from now on. Returns the removal of the listener. */
export type Subscribe<Event> = (listener: (event: Event) => void) => () => void;

/** A session to open, and the event in it to show. */
export interface SessionLink {
  sessionId: string;
  seq?: number;
}

export interface NotifyPort {
  permission: () => Promise<NotifyPermission>;
  requestPermission: () => Promise<NotifyPermission>;
  openSystemSettings?: () => Promise<void>;
  show: (notification: NotifyRequest) => Promise<void>;
  setBadge: (count: number) => void;
}

/** Where previews are drawn: in a frame of the page, or in views of the host over the page. */
export type PreviewHostPort = FramePreviewHost | NativePreviewHost;

interface FramePreviewHost {
  mode: 'iframe';
  /** Whether a frame may show the address; the host's policy refuses outside sites. */
  embeddable?: (url: string) => boolean;
  nativeFor?: undefined;
}

export interface NativePreviewHost {
  mode: 'native';
  show: (tabId: string, url: string, bounds: Rect) => Promise<void>;
  setBounds: (tabId: string, bounds: Rect) => void;
  hide: (tabId: string) => void;
  close: (tabId: string) => Promise<void>;
  /** A JPEG data address. */
  capture: (tabId: string) => Promise<string>;
  onEvent: Subscribe<PreviewEvent>;
  /** Whether the address may open in the built-in browser. */
  embeddable?: (url: string) => boolean;
  /** Whether the address needs a native view, as outside pages do. */
  nativeFor?: (url: string) => boolean;
}

/** A member that is missing means that its road is not taken: a browser has `captureScreen` alone. */
export interface FilesPort {
  captureScreen?: () => Promise<ScreenCaptureResult>;
  pickFolder?: () => Promise<string | null>;
  revealInFinder?: (path: string) => Promise<void>;
  openInEditor?: (path: string) => Promise<void>;
  statLocal?: (paths: string[]) => Promise<FileStat[]>;
  /** The path of a picked or dropped file, which this also grants to the host. */
  pathOf?: (file: Blob) => Promise<string | undefined>;
  localRef?: (sessionId: string, file: Blob) => Promise<LocalRefResult>;
  /** Copies the file into the session's project folder. */
  copyLocal?: (
    sessionId: string,
    file: File,
    onProgress?: (ratio: number) => void,
    signal?: AbortSignalLike,
  ) => Promise<LocalCopyResult>;
  uploadLocal?: Upload<{ path: string; create: AttachmentCreate }>;
  uploadBytes?: Upload<{ data: Uint8Array; create: AttachmentCreate }>;
}

type Upload<Source> = (
  source: Source,
  onProgress?: (ratio: number) => void,
  signal?: AbortSignalLike,
) => Promise<UploadResult>;

export interface ClipboardPort {
  /** Fails when nothing could be copied. A promise lets the write begin within the user's gesture. */
  writeText: (text: string | Promise<string>) => Promise<void>;
  readText: () => Promise<string>;
  /** Saves a copied image as a file. Its path, or null when the clipboard holds no image. */
  saveImageFromClipboard?: () => Promise<string | null>;
}

/** Paying in a page of its own, which takes the place of the interface for the time being. */
export interface CheckoutPort {
  open: (url: string) => void;
  /** The address of a route of this page, for the way back. Only a page served over TLS has one. */
  returnUrl: (route: string) => string | undefined;
}

export interface WindowPort {
  minimize: () => void;
  toggleMaximize: () => void;
  close: () => void;
  setFullScreen: (on: boolean) => void;
  getState: () => Promise<WindowState>;
  onStateChanged: Subscribe<WindowState>;
}

export interface PowerPort {
  onResume: Subscribe<{ kind: 'resume' | 'unlock' }>;
}

export interface UpdatesPort {
  check: () => Promise<UpdateStatus>;
  status: () => Promise<UpdateStatus>;
  download: () => Promise<void>;
  install: () => Promise<void>;
  /** Ids of the sessions that are busy on this computer. */
  localTasks: () => Promise<string[]>;
  cancelInstall: () => Promise<void>;
  onStatus: Subscribe<UpdateStatus>;
}

export interface SystemPort {
  getPrefs: () => Promise<SystemPrefsHere>;
  setPrefs: (prefs: Partial<SystemPrefs>) => Promise<SystemPrefs>;
}

export interface ShortcutsPort {
  setMenuAccelerators: (items: { command: string; accelerator: string; label: string }[]) => void;
  onMenuCommand: Subscribe<string>;
}

/** This computer as the service knows it; null until it is registered. */
export interface RegisteredDevice {
  current: () => string | null;
  onChange: Subscribe<string | null>;
}

/** Outcomes of connector sign-ins that went through the system browser, or another tab of this one. */
export interface ConnectorOAuthPort {
  client: 'desktop' | 'web';
  onCallback: Subscribe<ConnectorCallback>;
}

/** Projects that live in folders of this computer. Their paths stay with the host. */
export interface LocalProjectsPort {
  pickFolder: () => Promise<LocalFolderPick | null>;
  bindFolder: (request: { token: string; projectId: string }) => Promise<void>;
  revealInFinder: (projectId: string) => Promise<void>;
  addExtraFolder: (projectId: string) => Promise<{ sourceId: string; name: string } | null>;
}
