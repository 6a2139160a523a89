import type { Session } from '@qd/contracts/session.ts';
import { isRecord } from '@qd/core/json.ts';
import type { SidebarData } from './sidebarState.ts';
import type { StoredPrefs } from './storedPrefs.ts';

const SEEN_KEY = 'sidebar.seen';
const MIGRATED_KEY = 'sidebar.seenMigrated';

/** The last event that the user has seen, by session. */
type Marks = ReadonlyMap<string, number>;

export interface SeenMarksOptions {
  data: SidebarData;
  stored: StoredPrefs;
  /** The marks of older versions, which are taken over once. */
  legacySeen: () => unknown;
}

export interface StoredMarks {
  seen: unknown;
  isMigrated: boolean;
}

/**
 * Up to where the user has read each session. Other pages of the app store their marks at the same
 * place, so each writes only its own changes over what is there.
 */
export function createSeenMarks({ data, stored, legacySeen }: SeenMarksOptions) {
  /** Where sessions were when this page first heard of them: so far they count as read. */
  const firstSeqs = new Map<string, number>();
  /** Sessions whose next event is the user's own doing. */
  const ownEvents = new Set<string>();
  let isMerged = false;
  /** Not stored yet. What was only assumed never replaces what a page has stored. */
  let assumed: Marks = new Map();
  let changed: Marks = new Map();
  let isSaving = false;

  function show(marks: Marks): void {
    data.setState(({ seen }) => ({ seen: overlay(seen, marks) }));
  }

  async function save(): Promise<void> {
    if (!isMerged || isSaving) return;
    isSaving = true;
    while (assumed.size + changed.size > 0) {
      const [below, above] = [assumed, changed];
      assumed = new Map();
      changed = new Map();
      const there = readMarks(await stored.read(SEEN_KEY));
      if (!stored.isReadable(SEEN_KEY)) {
        assumed = overlay(below, assumed);
        changed = overlay(above, changed);
        break;
      }
      await stored.write(SEEN_KEY, Object.fromEntries(overlay(below, there, above)));
    }
    isSaving = false;
  }

  function markOf(sessionId: string): number | undefined {
    return data.getState().seen.get(sessionId);
  }

  function set(sessionId: string, seq: number): void {
    if (markOf(sessionId) === seq) return;
    const mark = new Map([[sessionId, seq]]);
    changed = overlay(changed, mark);
    show(mark);
    void save();
  }

  function readLegacy(): Marks {
    try {
      return readMarks(legacySeen());
    } catch {
      return new Map();
    }
  }

  return {
    set,
    markOf,

    async read(): Promise<StoredMarks> {
      const [seen, isMigrated] = await Promise.all([SEEN_KEY, MIGRATED_KEY].map(stored.read));
      return { seen, isMigrated: isMigrated === true };
    },

    /** Takes in what was stored, once it could be read. What the user did meanwhile stays. */
    merge({ seen, isMigrated }: StoredMarks): void {
      if (isMerged || !stored.isReadable(SEEN_KEY)) return;
      isMerged = true;
      const legacy = isMigrated ? new Map<string, number>() : readLegacy();
      if (!isMigrated) void stored.write(MIGRATED_KEY, true);
      assumed = overlay(assumed, legacy);
      show(overlay(legacy, readMarks(seen), changed));
      void save();
    },

    /** Takes in what other pages have stored since. */
    async follow(): Promise<void> {
      const there = readMarks(await stored.read(SEEN_KEY));
      // What isn't stored yet is newer.
      if (!isMerged || isSaving || changed.size > 0) return;
      const news = new Map([...there].filter(([id, seq]) => markOf(id) !== seq));
      if (news.size > 0) show(news);
    },

    /** Notes where sessions are at the first news of them: so far they count as read, without a mark. */
    meet(sessions: Iterable<Session>): void {
      const { seen } = data.getState();
      const marks = new Map<string, number>();
      for (const { session_id: id, last_seq } of sessions) {
        if (last_seq === undefined) continue;
        if (!firstSeqs.has(id)) firstSeqs.set(id, last_seq);
        if (isMerged && !seen.has(id)) marks.set(id, firstSeqs.get(id)!);
      }
      if (marks.size === 0) return;
      assumed = overlay(assumed, marks);
      show(marks);
      void save();
    },

    /**
     * What the user does to a session may be an event in it, too. Whoever had read all before it still
     * has. Call the returned function with the event's seq, or without one when there is none.
     */
    beginOwnEvent(sessionId: string): (seq?: number) => void {
      // News of the event may be here before the answer.
      ownEvents.add(sessionId);
      return (seq) => {
        ownEvents.delete(sessionId);
        const mark = markOf(sessionId) ?? firstSeqs.get(sessionId);
        if (seq && mark === seq - 1) set(sessionId, seq);
        else show(new Map());
      };
    },

    isUnread({ session_id: id, last_seq = 0 }: Session): boolean {
      const seenUntil = markOf(id) ?? firstSeqs.get(id) ?? last_seq;
      return seenUntil < last_seq - (ownEvents.has(id) ? 1 : 0);
    },
  };
}

export type SeenMarks = ReturnType<typeof createSeenMarks>;

/** Later marks stand above earlier ones. */
function overlay(...layers: Marks[]): Marks {
  const [lowest, ...others] = layers;
  const marks = new Map(lowest);
  for (const layer of others) for (const [id, seq] of layer) marks.set(id, seq);
  return marks;
}

function readMarks(value: unknown): Marks {
  if (!isRecord(value)) return new Map();
  return new Map(
    Object.entries(value).filter((entry): entry is [string, number] => Number.isFinite(entry[1])),
  );
}
