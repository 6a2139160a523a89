import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { StateSnapshot } from './state.ts';

type Row = [id: string, row: unknown];

/** What one state has that the one before it hadn't. */
export interface StateChange {
  tables?: Record<string, TableChange>;
  sessions?: SessionChange[];
}

interface TableChange {
  /** In place of all that was there. */
  all?: Row[];
  set?: Row[];
  gone?: string[];
}

interface SessionChange {
  session: Session;
  /** How many of the events before stay. The others follow. */
  kept: number;
  events: readonly PersistedEvent[];
}

/**
 * Tells one state from the next. Rows of tables change in place, so they are compared as text. Sessions,
 * which are many and long, never do: only their logs grow.
 */
export function createStateChanges() {
  let tables = new Map<string, Map<string, string>>();
  let sessions = new Map<string, { session: Session; events: object; count: number }>();

  function takeTable(name: string, rows: readonly Row[]): TableChange | undefined {
    const before = tables.get(name) ?? new Map<string, string>();
    const now = new Map(rows.map(([id, row]) => [id, JSON.stringify(row)]));
    tables.set(name, now);
    const set = rows.filter(([id]) => now.get(id) !== before.get(id));
    const left = [...before.keys()].filter((id) => now.has(id));
    // What was removed and set again stands at the end.
    if (!left.every((id, index) => rows[index]?.[0] === id)) return { all: [...rows] };
    const gone = [...before.keys()].filter((id) => !now.has(id));
    if (set.length === 0 && gone.length === 0) return undefined;
    return { ...(set.length > 0 && { set }), ...(gone.length > 0 && { gone }) };
  }

  function takeSession({
    session,
    events,
  }: StateSnapshot['sessions'][number]): SessionChange | undefined {
    const before = sessions.get(session.session_id);
    sessions.set(session.session_id, { session, events, count: events.length });
    // An edit replaces the whole list.
    const kept = before?.events === events ? before.count : 0;
    const isSame = before?.session === session && before.count === events.length;
    if (isSame && kept === events.length) return undefined;
    return { session, kept, events: events.slice(kept) };
  }

  return {
    /** What has changed since the last call. Undefined: nothing. */
    take(snapshot: StateSnapshot): StateChange | undefined {
      const change: StateChange = {};
      for (const [name, rows] of Object.entries(snapshot.tables)) {
        const table = takeTable(name, rows);
        if (table) (change.tables ??= {})[name] = table;
      }
      const changed = snapshot.sessions.flatMap((session) => takeSession(session) ?? []);
      if (changed.length > 0) change.sessions = changed;
      return change.tables || change.sessions ? change : undefined;
    },
  };
}

/** The state after these changes. */
export function withChanges(
  { tables, sessions }: StateSnapshot,
  changes: readonly StateChange[],
): StateSnapshot {
  const rowsOf = new Map(Object.entries(tables).map(([name, rows]) => [name, new Map(rows)]));
  const logs = new Map(sessions.map((log) => [log.session.session_id, log]));
  for (const change of changes) {
    for (const [name, { all, set = [], gone = [] }] of Object.entries(change.tables ?? {})) {
      const rows = new Map(all ?? rowsOf.get(name));
      for (const id of gone) rows.delete(id);
      for (const [id, row] of set) rows.set(id, row);
      rowsOf.set(name, rows);
    }
    for (const { session, kept, events } of change.sessions ?? []) {
      const before = logs.get(session.session_id)?.events.slice(0, kept) ?? [];
      logs.set(session.session_id, { session, events: [...before, ...events] });
    }
  }
  return {
    tables: Object.fromEntries([...rowsOf].map(([name, rows]) => [name, [...rows]])),
    sessions: [...logs.values()],
  };
}
