import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Project as ProjectRecord } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { WorkspaceSettings } from '@qd/contracts/workspace.ts';
import { createSessionLog, type Delivery, type SessionLog } from './sessionLog.ts';
import { USUAL_SETTINGS, type Settings } from './settings.ts';

export interface User {
  user_id: string;
  display_name: string;
  email: string;
  login_methods: string[];
  /** What is open to this user. */
  features?: string[];
}

export interface Workspace {
  workspace_id: string;
  user_id: string;
  name: string;
  region: string;
  settings?: WorkspaceSettings;
}

export interface Project extends ProjectRecord {
  workspace_id: string;
  /** The real folder on this machine, a git repository; never sent to clients. */
  localDir: string;
}

/** What the service tells its connected clients. */
export type Notice =
  | { kind: 'session'; log: SessionLog; delivery: Delivery }
  | { kind: 'user'; userId: string; type: string; payload: unknown; sessionId?: string };

/** Everything the service knows. Fresh for each test, kept over restarts for daily use. */
export interface ServiceState {
  /** Wall-clock time in milliseconds. */
  readonly now: () => number;
  readonly settings: Settings;
  readonly users: Map<string, User>;
  readonly workspaces: Map<string, Workspace>;
  readonly projects: Map<string, Project>;
  readonly sessions: ReadonlyMap<string, SessionLog>;
  /**
   * The table of that name, made when it is missing: plain records by id. Whoever needs
   * one asks for it; all of them are kept over restarts.
   */
  table: <Row>(name: string) => Map<string, Row>;
  /** The only way to a new session: what its log tells then reaches the clients. */
  addSession: (session: Session, events?: PersistedEvent[]) => SessionLog;
  /** Tells every client of a user, whatever it subscribed. */
  notifyUser: (userId: string, type: string, payload: unknown, sessionId?: string) => void;
  /** Returns the removal of the listener. */
  subscribe: (listener: (notice: Notice) => void) => () => void;
  /** All of it as plain data, for the file. */
  snapshot: () => StateSnapshot;
}

export interface StateSnapshot {
  tables: Record<string, [id: string, row: unknown][]>;
  sessions: { session: Session; events: readonly PersistedEvent[] }[];
}

/** Gives a table that several modules use one name and one type of rows. */
export function defineTable<Row>(name: string): (state: ServiceState) => Map<string, Row> {
  return (state) => state.table<Row>(name);
}

export interface StateOptions {
  now: () => number;
  /** Where to go on from. */
  snapshot?: StateSnapshot;
}

export function createState({ now, snapshot }: StateOptions): ServiceState {
  const tables = new Map<string, Map<string, unknown>>();
  const sessions = new Map<string, SessionLog>();
  const listeners = new Set<(notice: Notice) => void>();

  function tell(notice: Notice): void {
    // oxlint-disable-next-line unicorn/no-useless-spread -- a listener may add or remove one
    for (const listener of [...listeners]) listener(notice);
  }

  function table<Row>(name: string): Map<string, Row> {
    const found = tables.get(name) ?? new Map<string, unknown>();
    tables.set(name, found);
    return found as Map<string, Row>;
  }

  function addSession(session: Session, events: PersistedEvent[] = []): SessionLog {
    const log = createSessionLog({ session, events, now });
    log.subscribe((delivery) => tell({ kind: 'session', log, delivery }));
    sessions.set(session.session_id, log);
    return log;
  }

  for (const [name, rows] of Object.entries(snapshot?.tables ?? {})) {
    tables.set(name, new Map(rows));
  }
  for (const { session, events } of snapshot?.sessions ?? []) addSession(session, [...events]);

  return {
    now,
    settings: { ...USUAL_SETTINGS },
    users: table('users'),
    workspaces: table('workspaces'),
    projects: table('projects'),
    sessions,
    table,
    addSession,
    notifyUser: (userId, type, payload, sessionId) =>
      tell({ kind: 'user', userId, type, payload, sessionId }),
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    snapshot: () => ({
      tables: Object.fromEntries([...tables].map(([name, rows]) => [name, [...rows]])),
      // What a deleted session said is gone; its record tells clients that were away.
      sessions: [...sessions.values()].map(({ session, events }) => ({
        session,
        events: session.state === 'deleted' ? [] : events,
      })),
    }),
  };
}
