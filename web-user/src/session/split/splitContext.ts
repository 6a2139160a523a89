import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { selectSession } from '@qd/core/stores/sessions.ts';
import { createContext, use, type DragEvent } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import type { ShellSessionsReader } from '#app/shell/index.ts';
import { useStore } from '#app/useStore.ts';
import type { SplitState } from './splitState.ts';

/** What the panes need to know of the chats around them. */
export interface SplitShell {
  sessions: ShellSessionsReader;
  projects: readonly Pick<Project, 'project_id' | 'name'>[];
  titleOf: (session: Session) => string;
}

/** A chat on its way into a pane. */
export interface ChatDrag {
  id: string;
  title: string;
}

export interface SplitController {
  /** The window has room for panes. */
  readonly available: boolean;
  /** The panes in view. */
  readonly view: SplitState;
  /** The open session. */
  readonly routeId: string | null;
  /** Changes the panes, and opens a session with it, or the home page for null. */
  commit: (state: SplitState, open?: string | null) => void;
  /** Empties the pane of a session that no longer exists. */
  markGone: (id: string) => void;
  /** Takes a session out of the panes, and leads home when it is the one that is open. */
  remove: (id: string) => void;
  readonly drag: ChatDrag | null;
  /** For the dragstart of whatever stands for a chat. */
  startDrag: (event: Pick<DragEvent, 'dataTransfer'>, id: string, title: string) => void;
  endDrag: () => void;
}

export const SplitShellContext = createContext<SplitShell | null>(null);
export const SplitViewContext = createContext<SplitController | null>(null);

export function useSplitShell(): SplitShell {
  const shell = use(SplitShellContext);
  if (!shell) throw new Error('缺少 SplitProvider');
  return shell;
}

/** The title of a chat that is in a pane, also of one too old for the lists. */
export function usePaneTitle(id: string | null): string {
  const { titleOf } = useSplitShell();
  const session = useStore(useAppServices().stores.sessions, selectSession(id ?? ''));
  return session ? titleOf(session) : '';
}

/** Null where there is no split view. */
export function useSplitView(): SplitController | null {
  return use(SplitViewContext);
}
