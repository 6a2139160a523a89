import type { Session } from '@qd/contracts/session.ts';
import type { PlatformCaps } from '../platform/platform.ts';

export interface RegistryEntry {
  /** Unique within its registry. */
  readonly id: string;
  /** Rising; 0 when absent. Equals stand in the order of registration. */
  readonly order?: number;
}

interface PlatformEntry extends RegistryEntry {
  /** Whether this platform offers the entry; absent means always. */
  readonly when?: (caps: PlatformCaps) => boolean;
}

interface LabelledEntry extends PlatformEntry {
  /** In the current language: read it each time it is shown. */
  readonly label: string;
}

/** A kind of tab in the right-hand drawer. */
export interface DrawerTabDef<Node = unknown> extends LabelledEntry {
  /** What `drawer.open` asks for. */
  readonly type: string;
  readonly icon: string;
  readonly view: (props: DrawerTabProps) => Node;
  /** Several tabs of the type may be open at once. */
  readonly multiple?: boolean;
  /** False keeps the type out of the drawer's add menu. */
  readonly addable?: boolean;
  /** What a tab shows in place of the general label and icon. */
  readonly tabFace?: (params: DrawerTabProps['params']) => { label?: string; icon?: string };
}

export interface DrawerTabProps {
  sessionId: string;
  tabId: string;
  params: Readonly<Record<string, unknown>>;
  active: boolean;
}

export interface SettingsPane<Node = unknown> extends LabelledEntry {
  readonly group: 'personal' | 'integrations' | 'workspace';
  readonly view: (props: { paneId: string; anchor?: string }) => Node;
}

/** A block in a pane that belongs to another feature. */
export interface SettingsSection<Node = unknown> extends PlatformEntry {
  readonly paneId: string;
  readonly placement: 'top' | 'bottom';
  readonly view: (props: { paneId: string }) => Node;
}

/** An entry of the command menu. */
export interface CommandEntry extends LabelledEntry {
  readonly keywords?: readonly string[];
  readonly group?: string;
  readonly enabled?: () => boolean;
  readonly run: () => void;
}

export interface ShortcutEntry extends RegistryEntry {
  /** Such as `mod+enter`. */
  readonly keys: string;
  /** The id of a command. */
  readonly command: string;
  readonly scope: 'global' | 'timeline' | 'composer' | 'approval';
  /** The application menu shows it too. */
  readonly menu?: boolean;
}

/** The named places in screens, and what each hands to whatever stands in it. */
export interface SlotProps {
  'titlebar.trailing': object;
  'sidebar.projectSync': { projectId: string };
  'session.runLocation': { session: Session };
  'session.titleSync': { session: Session };
  'session.menuItems': { session: Session; close: () => void };
  'timeline.notice': { session: Session };
  'composer.intervention': { session: Session };
  'composer.status': { projectId: string; sessionId: string };
  'composer.newTaskRunLocation': NewTaskPlaceProps;
  'files.openInProject': { projectId: string; path: string };
}

export type SlotName = keyof SlotProps;

/** What the choice of a new task's place is made for. */
export interface NewTaskPlaceProps {
  projectId?: string;
  harness: string;
  localExec?: boolean;
  workspaceId: string;
  localDeviceId?: string;
  localOnly: boolean;
  execMachineId?: string;
  cloudReady?: boolean;
  devices?: boolean;
  /** `cloud`, `local` or a machine's id. */
  onPickHost: (host: string) => void;
  hostReason: (host: string) => string | null;
}

/** A piece of interface in a named place of another feature's screen. */
export interface SlotContribution<
  Node = unknown,
  Name extends SlotName = SlotName,
> extends PlatformEntry {
  readonly slot: Name;
  /** A method, so that what is for one place may stand in the list of all. */
  render(props: SlotProps[Name]): Node;
}

/** For any one of the places: its name tells what `render` gets. */
export type AnySlotContribution<Node = unknown> = {
  [Name in SlotName]: SlotContribution<Node, Name>;
}[SlotName];
