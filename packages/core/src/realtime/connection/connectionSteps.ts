import type { ConnectionStatus } from './connectionInfo.ts';
import type { WakeReason } from './wakeProbe.ts';

// What a connection does next: pure rules. Its timers, tokens and links are its own.

/** A handshake older than this did not survive the wake-up that asks about it. */
const STUCK_HANDSHAKE_MS = 2000;

/** Worth an immediate attempt even while the network is reported offline. */
const STRONG_REASONS: readonly unknown[] = ['retry', 'online', 'foreground-long', 'resume'];
const ABANDONING_REASONS: readonly unknown[] = [
  'foreground-long',
  'resume',
  'network-changed',
  'retry',
];

/** Where a connection stands, as far as its next step depends on it. */
export type Standing =
  | { name: 'closed' | 'token' | 'live' }
  | { name: 'handshake'; ageMs: number }
  /** For the next attempt. `isPaused`: slowly, since the network is reported offline. */
  | { name: 'waiting'; isPaused: boolean };

/**
 * What a wake-up asks for: `probe` the connection, or try anew, be it `now`, within a moment (`soon`)
 * or in place of a handshake that hangs (`abandon`).
 */
export type WakeStep = 'none' | 'probe' | 'now' | 'soon' | 'abandon';

export function stepOnWake(standing: Standing, reason: WakeReason | undefined): WakeStep {
  switch (standing.name) {
    case 'closed':
    case 'token':
      return 'none';
    case 'live':
      return 'probe';
    case 'handshake':
      return ABANDONING_REASONS.includes(reason) && standing.ageMs >= STUCK_HANDSHAKE_MS
        ? 'abandon'
        : 'none';
    case 'waiting':
      if (standing.isPaused && !STRONG_REASONS.includes(reason)) return 'none';
      // Everybody's network comes back at once: spread out, and keep the step.
      return reason === 'online' || reason === 'network-changed' ? 'soon' : 'now';
  }
}

/** `isFirstTry`: nothing has failed yet. */
export function statusOf({ name }: Standing, isFirstTry: boolean): ConnectionStatus {
  switch (name) {
    case 'closed':
      return 'closed';
    case 'live':
      return 'open';
    case 'waiting':
      return 'reconnecting';
    case 'token':
    case 'handshake':
      return isFirstTry ? 'connecting' : 'reconnecting';
  }
}
