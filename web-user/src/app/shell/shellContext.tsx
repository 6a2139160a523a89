import type { Session } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';
import { createContext, use, useMemo, type ReactNode, type RefObject } from 'react';
import type { HeldMessage, StagedFile } from '../heldThreads.ts';
import { useLatest } from '#kit/ui/index.ts';
import type { PendingNewStore } from './pendingNew.ts';
import type { ShellSessionsReader } from './sessionLists.ts';
import type { ShellProjects } from './useProjects.ts';

/** What the signed-in shell shares with its pages. */
export interface ShellValue {
  projects: ShellProjects;
  /** It changes all the time: `useShellSessions` follows it where sessions are shown. */
  sessions: ShellSessionsReader;
  reloadSessions: () => Promise<void>;
  /** Opens the sidebar of the narrow layout. */
  openDrawer: () => void;
  /** Rises after each action on a session, so that pages read their data again. */
  actionTick: number;
  /** Call it after an action on a session. */
  bumpActionTick: () => void;
  showToast: (message: string) => void;
  /** Opens the menu of a chat. A second call with the same anchor closes it. */
  openSessionMenu: (request: SessionMenuRequest) => void;
  /** Lets the user give a chat another name. */
  renameSession: (session: Session, options?: RenameOptions) => void;
  /** Lets the user move a chat to another project. */
  moveSession: (request: SessionMoveRequest) => void;
  /** Lets the user make a project, of the given repositories if there are any. */
  openNewProject: (kind?: NewProjectKind, repos?: readonly string[]) => void;
  /** Tells whether there is a page at a path, so that nothing leads where there is none. */
  hasPage: HasPage;
  /** The settings fill the window, with a way back of their own. */
  settingsWeb: boolean;
  exitSettings: () => void;
  /** The chats that are being created: `usePendingNew` follows them where they are shown. */
  pendingNew: PendingNewStore;
}

/**
 * Where the project is to live: in a folder of this computer or in the cloud. `new` is one that starts
 * with nothing, and `any` leaves the choice to what the plan and the computer allow.
 */
export type NewProjectKind = 'local' | 'cloud' | 'new' | 'any';

export type HasPage = (path: string) => boolean;

export interface SessionMenuRequest {
  session: Session;
  /** The button that the menu hangs from. It gets the focus back. */
  anchor: RefObject<HTMLElement | null>;
  extras?: SessionMenuExtras;
}

/** What the page of an open chat adds to the chat's menu. */
export interface SessionMenuExtras {
  /** The whole chat. It may have to be loaded first. */
  markdown?: () => string | Promise<string>;
  /** The last reply from which the chat can be forked. */
  forkSeq?: number;
  /** Why it can't be forked at all. */
  forkWhy?: string;
  /** Renames it in place. */
  onRename?: () => void;
  onSideChat?: () => void;
  onTimers?: () => void;
}

export type SessionMoveRequest = Pick<SessionMenuRequest, 'session' | 'anchor'>;

export interface RenameOptions {
  /** The new name is in view, and needs no further word. */
  isInView?: boolean;
}

/** The chat that is being created, from the moment when the user sends its first message. */
export interface PendingNewTask {
  /** Of the first message. */
  clientMsgId: string;
  /** The same for each try to create the session, so that there is only one. */
  createKey: string;
  /** The request that the key stands for. Another one needs another key. */
  asked?: string;
  /** The project's id, or the group of chats outside any project. */
  group: string;
  /** The page that shows the message until the session opens. */
  home: string;
  /** The step by which the user had come there. Unset once that page has been loaded again. */
  visit?: string;
  text: string;
  staged: readonly StagedFile[];
  status: 'sending' | 'failed';
  /** What the user wrote meanwhile. */
  followUps?: readonly HeldMessage[];
  /** The held chat that it came from. */
  fromHeld?: string;
  /** Set as soon as the session exists. */
  sessionId?: string;
  /** The session's page has it, or the outbox. */
  isDelivered?: true;
  /** Why it failed: in the language of that moment, and in both. */
  error?: string;
  errorMsg?: TextPair;
  /** The failure left no session behind, so no list shows it. */
  noSession?: true;
}

const ShellContext = createContext<ShellValue | null>(null);

export interface ShellContextProviderProps {
  value: ShellValue;
  children: ReactNode;
}

/** Shares the shell so that pages are drawn for what has changed, and not whenever the shell is. */
export function ShellContextProvider({ value, children }: ShellContextProviderProps) {
  const latest = useLatest(value);
  const { projects, sessions, actionTick, hasPage, settingsWeb, pendingNew } = value;
  const shell = useMemo<ShellValue>(
    () => ({
      projects,
      sessions,
      actionTick,
      hasPage,
      settingsWeb,
      pendingNew,
      reloadSessions: () => latest.current.reloadSessions(),
      openDrawer: () => latest.current.openDrawer(),
      bumpActionTick: () => latest.current.bumpActionTick(),
      showToast: (message) => latest.current.showToast(message),
      openSessionMenu: (request) => latest.current.openSessionMenu(request),
      renameSession: (...request) => latest.current.renameSession(...request),
      moveSession: (request) => latest.current.moveSession(request),
      openNewProject: (...request) => latest.current.openNewProject(...request),
      exitSettings: () => latest.current.exitSettings(),
    }),
    [projects, sessions, actionTick, hasPage, settingsWeb, pendingNew, latest],
  );
  return <ShellContext value={shell}>{children}</ShellContext>;
}

export function useShellActions(): ShellValue {
  const shell = use(ShellContext);
  if (shell === null) throw new Error('缺少 Shell');
  return shell;
}

/** The shell's toast. Outside the shell nothing happens. */
export function useShowToast(): ShellValue['showToast'] {
  return use(ShellContext)?.showToast ?? showNothing;
}

const showNothing = () => undefined;
