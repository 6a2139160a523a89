import { rowKey, type StatusRow, type TimelineRow } from '@qd/core/timeline/rows.ts';

/** How long after the environment is awake its first message may take to appear. */
const MATCH_WITHIN_MS = 3000;

interface Wake {
  /** What the user wrote while the environment woke. */
  text: string;
  /** The name of the environment. */
  project: string;
  /** The message is newer than this seq. */
  since: number;
  clientMsgId?: string;
  /** When the page stopped showing that the environment wakes. */
  endedAtMs?: number;
  isPlaced?: boolean;
}

export interface WakePlaces {
  rows: readonly TimelineRow[];
  /** The user's messages that are on their way. */
  pending: readonly TimelineRow[];
  /** What only the page knows of, among it an environment that wakes. */
  local: readonly TimelineRow[];
}

/**
 * Remembers that the first message had to wake the environment, and says so right behind it once the
 * message itself is in the transcript. Call the answer with the rows of each render.
 */
export function createWakeNote(
  now: () => number = () => performance.now(),
): (places: WakePlaces) => Pick<WakePlaces, 'rows' | 'pending'> {
  let wake: Wake | undefined;
  let note: StatusRow | undefined;

  function noteFor(turnId: string, project: string): StatusRow {
    const key = rowKey(turnId, 'status', 'wake-env');
    if (note?.key !== key || note.text !== project) {
      note = { key, kind: 'status', turnId, variant: 'env', text: project, done: true };
    }
    return note;
  }

  return ({ rows, pending, local }) => {
    const waking = local.find((row) => row.kind === 'status' && row.variant === 'env' && !row.done);
    if (waking?.kind === 'status') {
      const text = local.find((row) => row.kind === 'user')?.text ?? '';
      if (!wake || wake.endedAtMs !== undefined || wake.text !== text) {
        const since = rows.findLast(({ seq }) => seq !== undefined)?.seq ?? 0;
        wake = { text, project: waking.text, since };
      }
      return { rows, pending };
    }

    if (wake && !wake.isPlaced) {
      wake.endedAtMs ??= now();
      if (now() - wake.endedAtMs > MATCH_WITHIN_MS) wake = undefined;
    }
    if (!wake) return { rows, pending };

    const { text, since, project, clientMsgId } = wake;
    const isSameMessage = (row: TimelineRow, isNew: boolean) =>
      row.kind === 'user' &&
      ((clientMsgId !== undefined && row.clientMsgId === clientMsgId) ||
        (isNew && row.text === text));
    const withNote = (list: readonly TimelineRow[], at: number) =>
      list.toSpliced(at + 1, 0, noteFor(list[at]?.turnId ?? '', project));

    const storedAt = rows.findIndex((row) => isSameMessage(row, (row.seq ?? 0) > since));
    if (storedAt !== -1) {
      wake.isPlaced = true;
      return { rows: withNote(rows, storedAt), pending };
    }
    const pendingAt = pending.findIndex((row) => isSameMessage(row, true));
    const message = pending[pendingAt];
    if (message?.kind !== 'user') return { rows, pending };
    wake.isPlaced = true;
    wake.clientMsgId = message.clientMsgId;
    return { rows, pending: withNote(pending, pendingAt) };
  };
}
