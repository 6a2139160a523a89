import { createListeners } from '../../listeners.ts';
import type { ProbeOutcome, WakeReason } from './wakeProbe.ts';

/**
 * What the client tells of its connection.
 *
 *   closed → connecting → open ⇄ reconnecting
 *      └────── close ───────┴─────────┘
 */
export type ConnectionStatus = 'closed' | 'connecting' | 'reconnecting' | 'open';

/** What the host says of the network. Often wrong, so it slows retries and never stops them. */
export type NetworkState = 'unknown' | 'online' | 'offline';

/** Why the last attempt or connection ended. */
export type DropReason =
  | 'token'
  | 'closed'
  | 'handshake'
  | 'heartbeat'
  | 'stale-epoch'
  | 'probe'
  | 'silent-socket';

/** A new object whenever a field changes. */
export interface ConnectionInfo {
  readonly status: ConnectionStatus;
  readonly network: NetworkState;
  /** Failures since the connection was last stable. */
  readonly attempt: number;
  /** Wall-clock time of the next attempt in milliseconds. */
  readonly retryAt: number | null;
  /** Retries run slowly because the network is reported offline. */
  readonly paused: boolean;
  readonly lastDrop: DropReason | null;
}

export interface ClientActivity {
  visible: boolean;
  focused?: boolean;
  appState?: string;
}

export type RealtimeMetric =
  /** `attempt` counts from 1, `elapsedMs` from when the connection was lost. */
  | { type: 'connected'; attempt: number; elapsedMs: number; wake?: WakeReason }
  | { type: 'dropped'; reason: DropReason; connectedMs: number }
  | { type: 'probe'; reason: WakeReason; outcome: ProbeOutcome; ms: number };

export interface InfoBoard {
  readonly info: ConnectionInfo;
  onStatusChange: (listener: (status: ConnectionStatus) => void) => () => void;
  onInfoChange: (listener: (info: ConnectionInfo) => void) => () => void;
  /** Tells the listeners, unless everything is as before. */
  publish: (next: ConnectionInfo) => void;
}

export function createInfoBoard(): InfoBoard {
  const statusListeners = createListeners<ConnectionStatus>();
  const infoListeners = createListeners<ConnectionInfo>();
  let info: ConnectionInfo = {
    status: 'closed',
    network: 'unknown',
    attempt: 0,
    retryAt: null,
    paused: false,
    lastDrop: null,
  };

  return {
    get info() {
      return info;
    },
    onStatusChange: statusListeners.add,
    onInfoChange: infoListeners.add,
    publish(next) {
      const previous = info;
      const keys = Object.keys(next) as (keyof ConnectionInfo)[];
      if (keys.every((key) => next[key] === previous[key])) return;
      info = next;
      if (next.status !== previous.status) statusListeners.emit(next.status);
      // A status listener may have closed or opened the client, and the newer info is out already.
      if (info === next) infoListeners.emit(next);
    },
  };
}
