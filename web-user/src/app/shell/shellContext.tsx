import type { Session } from '@qd/contracts/session.ts';
import { createContext, use, useMemo, type ReactNode, type RefObject } from 'react';
import { useLatest } from '#kit/ui/index.ts';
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

const ShellContext = createContext<ShellValue | null>(null);

export interface ShellContextProviderProps {
  value: ShellValue;
  children: ReactNode;
}

/** Shares the shell so that pages are drawn for what has changed, and not whenever the shell is. */
export function ShellContextProvider({ value, children }: ShellContextProviderProps) {
  const latest = useLatest(value);
  const { projects, sessions, actionTick, hasPage, settingsWeb } = value;
  const shell = useMemo<ShellValue>(
    () => ({
      projects,
      sessions,
      actionTick,
      hasPage,
      settingsWeb,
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
    [projects, sessions, actionTick, hasPage, settingsWeb, latest],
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
