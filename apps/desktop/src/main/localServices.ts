import type { AttachmentCreate } from '@qd/contracts/upload.ts';
import type {
  HelperEvent,
  HelperStatus,
  ImportUploadResult,
  LocalCopyResult,
  LocalFolderPick,
  StagedImport,
  UpdateStatus,
  UploadResult,
} from '@qd/core/ipc/records.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import type { Shell } from '@qd/shell/shell.ts';
import type { TestMode } from './config.ts';
import type { DeviceIdStore } from './device/deviceId.ts';
import type { DialogParent } from './window/dialogs.ts';
import type { Grants } from './files/grants.ts';
import type { HelperProcess } from './helper/spawnHelper.ts';
import type { Emit } from './ipc/ipc.ts';
import type { KelvaneGet, KelvanePost } from './site/kelvaneApi.ts';
import type { Log } from './log/fileLog.ts';
import type { QuitControl } from './quit/quitControl.ts';
import type { Site } from './site/site.ts';
import type { SystemPrefsStore } from './system/systemPrefs.ts';

/** What these services are made with. */
export interface LocalDeps {
  shell: Shell;
  /** Holds the built host script. */
  distDir: string;
  site: Site;
  test: TestMode | null;
  platform: NodeJS.Platform;
  log: Log;
  /** Sends an event to the main window's page. */
  emit: Emit;
  /** Waits for the saved sign-in. Null: nobody is signed in. `isForced`: a fresh one. */
  token: (isForced: boolean) => Promise<KelvaneToken | null>;
  deviceId: DeviceIdStore;
  kelvaneGet: KelvaneGet;
  kelvanePost: KelvanePost;
  grants: Grants;
  dialogParent: DialogParent;
  systemPrefs: SystemPrefsStore;
  quitControl: Pick<QuitControl, 'beforeInstall' | 'installFailed'>;
  /** In place of the local execution program, while a script takes screenshots. */
  spawnFake?: (() => HelperProcess) | null;
}

/** For the services that have the local execution program do something. */
export interface HelperUserDeps extends LocalDeps {
  helperRequest: Supervisor['request'];
}

/** What the host does on this computer beyond its windows, as its other parts see it. */
export interface LocalServices {
  helper: Supervisor;
  checkHelperRequest: CheckHelperRequest;
  helperConfirm: HelperConfirm;
  updates: Updates;
  uploader: AttachmentUploader;
  attachCopier: AttachmentCopier;
  localImporter: LocalImporter;
  authorizeFolder: AuthorizeFolder;
  localProjectFolders: LocalProjectFolders;
}

/** Keeps the local execution program running and speaks with it. */
export interface Supervisor {
  start: () => void;
  status: () => HelperStatus;
  /** Starts the program when needed. Failures begin with a code. */
  request: (method: string, params?: HelperParams) => Promise<unknown>;
  /** The user's restart: earlier crashes no longer count. */
  restart: () => Promise<void>;
  /** Call it when the computer was away from the network. */
  reconnectExec: (reason: 'resume' | 'unlock') => void;
  /** Call it at every sign-in and sign-out. */
  authChanged: () => void;
  stop: (timeoutMs?: number) => Promise<void>;
}

export type HelperParams = Record<string, unknown>;

/** Whether a page may call a method with these parameters, and what is left of them. */
export type CheckHelperRequest = (
  method: string,
  params: unknown,
) => { ok: true; params?: HelperParams } | { ok: false; error: string };

/** Asks the user before a page's request does something on this computer. */
export interface HelperConfirm {
  /** The parameters to send. Fails when the user says no. */
  check: (method: string, params?: HelperParams) => Promise<HelperParams | undefined>;
  /** Told of a request that failed after all, so that its repetition asks no second time. */
  failed: (method: string, params: HelperParams | undefined, error: unknown) => Promise<void>;
  /** Told of the program's events before the page. */
  observe: (events: HelperEvent[]) => void;
}

export interface Updates {
  status: () => UpdateStatus;
  /** For the user. */
  check: () => Promise<UpdateStatus>;
  /** For the clock: silent while automatic checks are off. */
  scheduledCheck: () => Promise<UpdateStatus>;
  download: () => Promise<void>;
  prefsChanged: () => void;
  /** Installs now, or once the tasks on this computer are done. */
  install: () => void;
  installPending: () => boolean;
  installNow: () => void;
  waitingForTasks: (sessionIds: string[]) => void;
  cancelPendingInstall: () => void;
}

export interface AttachmentUploader {
  upload: (file: { id: string; path: string; create: AttachmentCreate }) => Promise<UploadResult>;
  uploadBytes: (image: {
    id: string;
    data: Uint8Array;
    create: AttachmentCreate;
  }) => Promise<UploadResult>;
  cancel: (id: string) => void;
  cancelAll: () => void;
}

/** Copies attachments into the project folder of a session that runs on this computer. */
export interface AttachmentCopier {
  /** Takes a path, or the contents of a file that lies nowhere. */
  copy: (
    id: string,
    sessionId: string,
    file: string | { name: string; data: Uint8Array },
  ) => Promise<LocalCopyResult>;
  cancel: (id: string) => void;
  cancelAll: () => void;
}

/** Brings sessions of agent tools on this computer into the service. */
export interface LocalImporter {
  prepare: (sessionId: string) => Promise<StagedImport>;
  pack: (sessionId: string) => Promise<StagedImport>;
  upload: (
    token: string,
    fallbackOriginalId?: string,
    projectId?: string,
  ) => Promise<ImportUploadResult>;
  discard: (token: string) => void;
  discardAll: () => Promise<void>;
  /** Removes what an earlier run has left behind. */
  sweep: () => Promise<void>;
}

/** Lets the user choose the folder of a project that syncs. Null: cancelled. */
export type AuthorizeFolder = (request: {
  projectId: string;
  origin?: string;
}) => Promise<Record<string, unknown> | null>;

/** Projects that live in a folder of this computer. */
export interface LocalProjectFolders {
  pick: () => Promise<LocalFolderPick | null>;
  bind: (request: { token: string; projectId: string }) => Promise<void>;
  addExtra: (projectId: string) => Promise<{ sourceId: string; name: string } | null>;
  reveal: (projectId: string) => Promise<void>;
  pathHashes: (paths: string[]) => Promise<(string | null)[]>;
}
