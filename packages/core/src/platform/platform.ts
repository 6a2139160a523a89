import type { Session } from '@qd/contracts/session.ts';
import type { AppInfo } from '../ipc/records.ts';
import type { PlatformAuth } from './auth.ts';
import type { LocalImportPort } from './localImport.ts';
import type { HelperPort, LocalRunPort } from './localRun.ts';
import type {
  CheckoutPort,
  ClipboardPort,
  ConnectorOAuthPort,
  FilesPort,
  LocalProjectsPort,
  NotifyPort,
  PowerPort,
  PreviewHostPort,
  RegisteredDevice,
  SessionLink,
  ShortcutsPort,
  Subscribe,
  SystemPort,
  UpdatesPort,
  WindowPort,
} from './ports.ts';
import type { PlatformStorage } from './storage.ts';
import type { SyncPort } from './sync.ts';

/**
 * Everything that differs between an ordinary browser and the desktop app. The interface reaches
 * its surroundings through this object alone, and tests for an optional member before using it.
 */
export interface Platform {
  /** Replaced as a whole when a capability changes. */
  caps: PlatformCaps;
  onCapabilitiesChanged: Subscribe<PlatformCaps>;
  appInfo: () => AppInfo;
  deviceId: () => string;
  /** Opens the address outside the interface. An unsafe one is dropped. */
  openExternal: (url: string) => void;
  confirm: (message: string) => Promise<boolean>;
  onOpenSession: Subscribe<SessionLink>;
  onOpenRoute?: Subscribe<string>;
  auth: PlatformAuth;
  canSignOut: boolean;
  storage: PlatformStorage;
  notify: NotifyPort;
  previewHost: PreviewHostPort;
  files: FilesPort;
  clipboard: ClipboardPort;
  slots: PlatformSlots;

  /** Only where the page signs in by itself. */
  checkout?: CheckoutPort;

  // The desktop app alone has what follows.
  localRun?: LocalRunPort;
  window?: WindowPort;
  power?: PowerPort;
  updates?: UpdatesPort;
  system?: SystemPort;
  shortcuts?: ShortcutsPort;
  helper?: HelperPort;
  sync?: SyncPort;
  localImport?: LocalImportPort;
  registeredDevice?: RegisteredDevice;
  connectorOAuth?: ConnectorOAuthPort;
  localProjects?: LocalProjectsPort;
  /** Milliseconds to a region's probe address; null when it can't be measured. */
  probeLatency?: (url: string) => Promise<number | null>;
}

export interface PlatformCaps {
  /** The interface runs inside the desktop app. */
  isClient: boolean;
  canSync: boolean;
  canRunLocal: boolean;
  canNativePreview: boolean;
  hasSystemTitlebar: boolean;
  canSystemNotify: boolean;
  canLocalFiles: boolean;
  canSelfUpdate: boolean;
  /** Links in a transcript open in the built-in browser. */
  inAppLinks?: boolean;
}

/** Pieces that a host adds to screens of the interface. Neither browser nor desktop app adds any. */
export interface PlatformSlots {
  syncStatus?: (projectId: string) => SlotContent;
  runLocation?: (session: Session) => SlotContent;
  openInProject?: (projectId: string, path: string) => SlotContent;
  sessionMenuItems?: (session: Session, close: () => void) => SlotContent;
  settingsPanes?: () => HostSettingsPane[];
  settingsSections?: (paneId: string) => HostSettingsSection[];
}

/** A node of the interface's view library, which this package doesn't know. */
export type SlotContent = unknown;

export interface HostSettingsPane extends HostDrawing {
  id: string;
  label: string;
  group: string;
  /** The pane that this one follows. */
  after?: string;
}

export interface HostSettingsSection extends HostDrawing {
  id: string;
  title?: string;
  placement?: 'top' | 'bottom';
}

interface HostDrawing {
  /** Draws into an element that the page owns. May return the removal of what it drew. */
  render(element: EventTarget): void | (() => void);
}
