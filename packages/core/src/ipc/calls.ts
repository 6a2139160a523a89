import type { AttachmentCreate } from '@qd/contracts/upload.ts';
import type { KelvaneToken } from '../platform/auth.ts';
import type { Language } from '../text.ts';
import type { EventChannel, InvokeChannel } from './channels.ts';
import type * as R from './records.ts';

interface Call<Arg, Result> {
  arg: Arg;
  result: Result;
}

/** What each request channel takes and answers. `undefined` as the argument means: none at all. */
export interface HostCalls {
  'app:getInfo': Call<undefined, R.AppInfo>;
  'app:getDeviceId': Call<undefined, string>;
  'app:getDeviceName': Call<undefined, string>;
  'app:getHardwareKey': Call<{ userId: string }, string | undefined>;
  'app:resetDeviceId': Call<undefined, string>;
  'app:getSystemPrefs': Call<undefined, R.SystemPrefsHere>;
  'app:setSystemPrefs': Call<Partial<R.SystemPrefs>, R.SystemPrefs>;
  'app:replyQuit': Call<{ action: 'cancel' | 'whenDone' | 'now' }, void>;
  'app:setLanguage': Call<{ lang: Language }, void>;
  'window:minimize': Call<undefined, void>;
  'window:toggleMaximize': Call<undefined, void>;
  'window:close': Call<undefined, void>;
  'window:setFullScreen': Call<{ on: boolean }, void>;
  'window:getState': Call<undefined, R.WindowState>;
  'auth:startLogin': Call<{ provider?: 'google' | 'email' } | undefined, R.SignInResult>;
  'auth:cancelLogin': Call<undefined, void>;
  'auth:getToken': Call<{ forceRefresh?: boolean } | undefined, KelvaneToken | null>;
  'auth:signOut': Call<undefined, void>;
  'auth:isSignedIn': Call<undefined, boolean>;
  'updates:check': Call<undefined, R.UpdateStatus>;
  'updates:getStatus': Call<undefined, R.UpdateStatus>;
  'updates:download': Call<undefined, void>;
  'updates:install': Call<undefined, void>;
  'updates:localTasks': Call<undefined, string[]>;
  'updates:cancelInstall': Call<undefined, void>;
  'helper:getStatus': Call<undefined, R.HelperStatus>;
  'helper:restart': Call<undefined, void>;
  'helper:request': Call<{ method: string; params?: unknown }, unknown>;
  'sync:authorizeFolder': Call<
    { projectId: string; origin?: 'local_run' | 'handoff' | 'attach_cloud' | 'settings' },
    Record<string, unknown> | null
  >;
  'projects:pickLocalFolder': Call<undefined, R.LocalFolderPick | null>;
  'projects:bindLocalFolder': Call<{ token: string; projectId: string }, void>;
  'projects:revealLocalFolder': Call<{ projectId: string }, void>;
  'projects:addLocalExtraFolder': Call<
    { projectId: string },
    { sourceId: string; name: string } | null
  >;
  'net:probeLatency': Call<{ url: string }, number | null>;
  'import:prepareLocal': Call<{ id: string }, R.StagedImport>;
  'import:packLocal': Call<{ id: string }, R.StagedImport>;
  'import:uploadLocal': Call<
    { token: string; originalSessionId?: string; projectId?: string },
    R.ImportUploadResult
  >;
  'import:pathHashes': Call<{ paths: string[] }, (string | null)[]>;
  'import:discardLocal': Call<{ token: string }, void>;
  'shell:openExternal': Call<{ url: string }, void>;
  'shell:revealInFinder': Call<{ path: string }, void>;
  'shell:openInEditor': Call<{ path: string }, void>;
  'dialog:pickFolder': Call<undefined, string | null>;
  'files:stat': Call<{ paths: string[] }, R.FileStat[]>;
  'clipboard:saveImage': Call<undefined, string | null>;
  'files:upload': Call<{ id: string; path: string; create: AttachmentCreate }, R.UploadResult>;
  'files:uploadBytes': Call<
    { id: string; data: Uint8Array; create: AttachmentCreate },
    R.UploadResult
  >;
  'files:localRef': Call<{ sessionId: string; path: string }, R.LocalRefResult>;
  'files:copyLocal': Call<{ id: string; sessionId: string; path: string }, R.LocalCopyResult>;
  'files:copyBytes': Call<
    { id: string; sessionId: string; name: string; data: Uint8Array },
    R.LocalCopyResult
  >;
  'files:cancelCopy': Call<{ id: string }, void>;
  'files:cancelUpload': Call<{ id: string }, void>;
  'screen:capture': Call<undefined, R.ScreenCaptureResult>;
  'dialog:confirm': Call<{ message: string }, boolean>;
  'notify:show': Call<R.NotifyRequest, void>;
  'notify:setBadge': Call<{ count: number }, void>;
  'notify:getPermission': Call<undefined, R.NotifyPermission>;
  'notify:requestPermission': Call<undefined, R.NotifyPermission>;
  'notify:openSettings': Call<undefined, void>;
  'menu:setAccelerators': Call<
    { items: { command: string; accelerator: string; label: string }[] },
    void
  >;
  'preview:show': Call<{ tabId: string; url: string; bounds: R.Rect }, void>;
  'preview:setBounds': Call<{ tabId: string; bounds: R.Rect }, void>;
  'preview:hide': Call<{ tabId: string }, void>;
  'preview:close': Call<{ tabId: string }, void>;
  'preview:capture': Call<{ tabId: string }, string>;
}

/** What each event channel carries. */
export interface HostEvents {
  'window:state': R.WindowState;
  'system:resume': { kind: 'resume' | 'unlock' };
  'auth:changed': { signedIn: boolean };
  'updates:status': R.UpdateStatus;
  'helper:status': R.HelperStatus;
  'helper:events': R.HelperEvent[];
  'menu:command': { command: string };
  'app:openSession': { sessionId: string; seq?: number };
  'app:openRoute': { route: string };
  'app:connectorCallback': R.ConnectorCallback;
  'app:quitRequested': R.QuitRequest;
  'files:uploadProgress': R.TransferProgress;
  'files:copyProgress': R.TransferProgress;
  'preview:event': R.PreviewEvent;
}

/** The host's side: a channel without a handler, or without an entry above, does not compile. */
export type HostHandlers = {
  [C in InvokeChannel]: (
    arg: HostCalls[C]['arg'],
  ) => HostCalls[C]['result'] | Promise<HostCalls[C]['result']>;
};

/** The arguments that a channel's request is sent with. */
export type HostCallArgs<C extends InvokeChannel> = undefined extends HostCalls[C]['arg']
  ? [arg?: HostCalls[C]['arg']]
  : [arg: HostCalls[C]['arg']];

/** The only object that the host exposes to the pages of the main window. */
export interface DesktopBridge {
  invoke: <C extends InvokeChannel>(
    channel: C,
    ...args: HostCallArgs<C>
  ) => Promise<HostCalls[C]['result']>;
  /** Returns the removal of the subscription. */
  on: <C extends EventChannel>(
    channel: C,
    listener: (payload: HostEvents[C]) => void,
  ) => () => void;
  /** The local path of a picked or dropped file, which this also grants to the host; else "". */
  pathForFile?: (file: Blob) => Promise<string>;
}
