/*
 * Counts desktop traffic per workspace in one table that holds a single record for each. Adding,
 * reporting and checking the limit share one lookup, which swaps a record of another day for an
 * empty one, so the count resets on first use without a timer.
 */
import { defineTable, type ServiceState } from '../state.ts';

const DAILY_LIMIT = 20 * 1024 ** 3;

const records = defineTable<{ day: string; bytes: number }>('desktop-traffic');

export type Traffic = ReturnType<typeof createTraffic>;

/** What the desktops' pictures took today. The day changes at 00:00 UTC. */
export function createTraffic(state: ServiceState) {
  function today(workspaceId: string): { day: string; bytes: number } {
    const day = new Date(state.now()).toISOString().slice(0, 10);
    const known = records(state).get(workspaceId);
    if (known?.day === day) return known;
    const fresh = { day, bytes: 0 };
    records(state).set(workspaceId, fresh);
    return fresh;
  }

  return {
    add(workspaceId: string, bytes: number): void {
      today(workspaceId).bytes += bytes;
    },
    of: (workspaceId: string) => ({
      traffic_used_bytes: today(workspaceId).bytes,
      traffic_limit_bytes: DAILY_LIMIT,
    }),
    // Reaching the limit exactly already counts as used up.
    isUsedUp: (workspaceId: string) => today(workspaceId).bytes >= DAILY_LIMIT,
  };
}
