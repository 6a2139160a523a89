import type { Session } from '@qd/contracts/session.ts';
import { createContext, useContext, useState, type ReactNode } from 'react';
import type { DrawerMenuItem, DrawerTabFace } from '#app/drawer/index.ts';

/** What the session page tells the tabs of its right drawer. */
export interface SessionDrawerContext {
  readonly sessionId: string;
  readonly sess: Session;
  readonly projectName: string;
  /** Rises with each finished turn: what was read from the project may have changed. */
  readonly refreshKey: number;
  readonly focusFile?: FocusFile;
  readonly agents: DrawerSubagents;
  readonly serverOpen: ServerOpenSignal;
  readonly ask: AskAgent;
  readonly hide: () => void;
  /** With a path, at that file. */
  readonly showChanges: (path?: string) => void;
  readonly onClosePreview: () => void;
}

/** What the files tab is to show. */
export interface FocusFile {
  readonly path: string;
  /** Rises with each request, so that the same file can be asked for again. */
  readonly n: number;
  /** In place of a file of the project. */
  readonly att?: { ref: string; name: string; contentType?: string; size?: number };
}

/** The session's subagents, as the drawer shows them. */
export interface DrawerSubagents {
  readonly face: (toolCallId: string) => DrawerTabFace;
  readonly render: (toolCallId: string) => ReactNode;
  /** Entries for the menu that adds tabs. */
  readonly items: () => readonly DrawerMenuItem[];
  /** A mark for the one who changed the file. Absent while there are no subagents. */
  readonly source?: (path: string) => ReactNode;
}

/** The cloud server's tab is made anew when `n` changes, and takes the server over if it is to. */
export interface ServerOpenSignal {
  readonly takeover: boolean;
  readonly n: number;
}

/** Sends the agent a message, or tells why that isn't possible now. */
export type AskAgent =
  | { readonly run: (text: string, onSent?: () => void) => void; readonly why?: undefined }
  | { readonly why: string; readonly run?: undefined };

const Context = createContext<SessionDrawerContext | null>(null);

export const SessionDrawerContextProvider = Context.Provider;

/** The key as it stood when the tab was last in view: nothing is read again for nobody. */
export function useSeenKey(refreshKey: number, active: boolean): number {
  const [seen, setSeen] = useState(refreshKey);
  if (active && seen !== refreshKey) setSeen(refreshKey);
  return seen;
}

/** Null for a tab of another session, which then shows nothing. */
export function useSessionDrawerContext(sessionId: string): SessionDrawerContext | null {
  const context = useContext(Context);
  return context?.sessionId === sessionId ? context : null;
}
