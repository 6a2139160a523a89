import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { SocketEvent } from '@qd/contracts/realtime.ts';
import type { SessionEvent } from '../../domain/events/sessionEvent.ts';
import { answerKey } from '../../domain/events/streamEvent.ts';
import { isTurnEndStatus } from '../../domain/events/turnEnd.ts';
import type { HistoryWindowInfo } from '../subscription/historyWindow.ts';

/** One delivery of a session's subscription. */
export type SyncItem =
  | { kind: 'persistent'; msg: PersistedEvent; meta: { backfill: boolean } }
  | { kind: 'window'; info: HistoryWindowInfo }
  | { kind: 'older'; msgs: readonly PersistedEvent[]; info: HistoryWindowInfo }
  | { kind: 'ephemeral'; ev: SocketEvent }
  /** Only asks for a flush. */
  | { kind: 'repair' };

/** What a display frame's deliveries come to. */
export interface SyncBatch {
  window?: HistoryWindowInfo;
  older: PersistedEvent[];
  persisted: PersistedEvent[];
  /** The seqs of the stored events that came live. */
  liveSeqs: Set<number>;
  ephemeral: SocketEvent[];
}

export function sortOut(items: readonly SyncItem[]): SyncBatch {
  const batch: SyncBatch = { older: [], persisted: [], liveSeqs: new Set(), ephemeral: [] };
  for (const item of items) {
    switch (item.kind) {
      case 'window':
        batch.window = item.info;
        break;
      case 'older':
        batch.window = item.info;
        batch.older = batch.older.concat(item.msgs);
        break;
      case 'persistent':
        batch.persisted.push(item.msg);
        if (!item.meta.backfill) batch.liveSeqs.add(item.msg.seq);
        batch.ephemeral = withoutStored(batch.ephemeral, item.msg);
        break;
      case 'ephemeral':
        batch.ephemeral.push(item.ev);
        break;
      case 'repair':
        break;
    }
  }
  return batch;
}

/** What streamed before a stored event takes its place: an answer, or all texts of a turn that ends. */
function withoutStored(streamed: SocketEvent[], stored: PersistedEvent): SocketEvent[] {
  const { type, payload } = stored as SessionEvent;
  if (type === 'status' && isTurnEndStatus(payload?.status)) return streamed.filter(isNoText);
  if (type !== 'message' || !payload) return streamed;
  const key = answerKey(payload);
  return streamed.filter(
    (event) => event.type !== 'message' || answerKey(event.payload ?? {}) !== key,
  );
}

function isNoText({ type }: SocketEvent): boolean {
  return type !== 'message' && type !== 'thinking';
}
