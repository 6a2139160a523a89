import { rowKey, type StatusRow, type TimelineRow, type UserRow } from '@qd/core/timeline/rows.ts';
import { useEffect, useMemo, useState } from 'react';

/** How long after the environment is awake its message may take to appear. */
const MATCH_WITHIN_MS = 3000;

/** An environment that a message had to wake. */
interface Wake {
  clientMsgId: string;
  /** The name of the environment. */
  project: string;
  /** The page no longer shows that it wakes. */
  isOver?: true;
  /** Stands behind the message, once that is there. */
  note?: StatusRow;
}

export interface WakePlaces {
  rows: readonly TimelineRow[];
  /** The user's messages that are on their way. */
  pending: readonly TimelineRow[];
  /** What only the page knows of, among it an environment that wakes: in the turn of its message. */
  local: readonly TimelineRow[];
}

/**
 * Remembers that a message had to wake the environment, and says so right behind it from when the
 * environment is awake.
 */
export function useWakeNote({ rows, pending, local }: WakePlaces) {
  const [wake, setWake] = useState<Wake>();
  const placed = useMemo(
    () => placeWakeNote(wake, { rows, pending, local }),
    [wake, rows, pending, local],
  );
  if (placed.wake !== wake) setWake(placed.wake);

  const isAwaited = wake?.isOver === true && wake.note === undefined;
  useEffect(() => {
    if (!isAwaited) return undefined;
    const timer = setTimeout(() => setWake(undefined), MATCH_WITHIN_MS);
    return () => clearTimeout(timer);
  }, [isAwaited]);
  return placed;
}

/** Gives the same `wake` once there is nothing new to know of it. */
function placeWakeNote(
  wake: Wake | undefined,
  { rows, pending, local }: WakePlaces,
): Pick<WakePlaces, 'rows' | 'pending'> & { wake: Wake | undefined } {
  const waking = local.find((row) => row.kind === 'status' && row.variant === 'env' && !row.done);
  if (waking?.kind === 'status') {
    const message = pending.filter(isUserRow).find(({ turnId }) => turnId === waking.turnId);
    const clientMsgId = message?.clientMsgId;
    const isKnown = !clientMsgId || (wake?.clientMsgId === clientMsgId && !wake.isOver);
    return { wake: isKnown ? wake : { clientMsgId, project: waking.text }, rows, pending };
  }
  if (!wake) return { wake, rows, pending };
  const over = wake.isOver ? wake : { ...wake, isOver: true as const };

  const isMessage = (row: TimelineRow): row is UserRow =>
    isUserRow(row) && row.clientMsgId === wake.clientMsgId;
  const stored = rows.findLast(isMessage);
  const message = stored ?? pending.find(isMessage);
  if (!message) return { wake: over, rows, pending };

  const { wake: next, note } = withNote(over, message);
  const behind = (list: readonly TimelineRow[]) =>
    list.toSpliced(list.indexOf(message) + 1, 0, note);
  return stored
    ? { wake: next, rows: behind(rows), pending }
    : { wake: next, rows, pending: behind(pending) };
}

function withNote(wake: Wake, { turnId }: UserRow): { wake: Wake; note: StatusRow } {
  if (wake.note?.turnId === turnId) return { wake, note: wake.note };
  const note: StatusRow = {
    key: rowKey(turnId, 'status', 'wake-env'),
    kind: 'status',
    turnId,
    variant: 'env',
    text: wake.project,
    done: true,
  };
  return { wake: { ...wake, note }, note };
}

function isUserRow(row: TimelineRow): row is UserRow {
  return row.kind === 'user';
}
