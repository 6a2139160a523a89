import type { Session } from '@qd/contracts/session.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';
import { isStaleSessionRecord } from '@qd/core/realtime/sync/sessionRecord.ts';
import type { SessionsStore } from '@qd/core/stores/sessions.ts';
import type { SeenMarks } from './seenMarks.ts';

export interface KnownSessionsOptions {
  sessions: SessionsStore;
  marks: Pick<SeenMarks, 'meet' | 'assumeRead'>;
  /** Hears once of each session that was deleted, here or elsewhere. */
  onDeleted: (sessionId: string) => void;
}

/**
 * The sessions that belong into the sidebar. Their records live in the app's own store, which holds
 * others as well.
 */
export function createKnownSessions({ sessions, marks, onDeleted }: KnownSessionsOptions) {
  /** With the load during which each was heard of last. */
  const known = new Map<string, number>();
  const deleted = new Set<string>();
  let load = 0;

  function remove(sessionId: string): void {
    const isNews = !deleted.has(sessionId);
    deleted.add(sessionId);
    known.delete(sessionId);
    sessions.removeSession(sessionId);
    if (isNews) onDeleted(sessionId);
  }

  return {
    ids: () => known.keys(),
    has: (sessionId: string) => known.has(sessionId),

    records(): Session[] {
      const { byId } = sessions.getState();
      const records: Session[] = [];
      for (const id of known.keys()) {
        const record = byId.get(id);
        if (record) records.push(record);
      }
      return records;
    },

    /** For good: older news of it may still be on their way. */
    remove,

    /** Takes in records of the service, but none that is older than what is held. */
    ingest(records: readonly Session[]): void {
      const { byId } = sessions.getState();
      const taken: Session[] = [];
      for (const record of records) {
        const { session_id: id } = record;
        if (record.state === 'deleted') remove(id);
        if (deleted.has(id)) continue;

        known.set(id, load);
        marks.meet(record);
        const held = byId.get(id);
        const isNews = !held || !(isStaleSessionRecord(held, record) || deepEqual(held, record));
        taken.push(isNews ? record : held);
      }
      sessions.upsertSessions(taken);
    },

    /**
     * Call when a load begins. With all of its answers, the returned function forgets what was known
     * before and is in none of them.
     */
    beginLoad(): () => void {
      load += 1;
      const begun = load;
      return () => {
        for (const [id, heardOf] of known) if (heardOf < begun) known.delete(id);
      };
    },
  };
}

export type KnownSessions = ReturnType<typeof createKnownSessions>;
