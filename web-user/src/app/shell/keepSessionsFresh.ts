import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import {
  PROJECT_STATE_EVENT,
  STANDALONE_STATE_EVENT,
  type UserEventRouter,
} from '../services/userEvents.ts';
import { activeRunStates } from '../sessions/sessionState.ts';
import type { ShellSessionsStore } from './createShellSessions.ts';

const POLL_MS = 15_000;
/** A page out of sight for this long may have missed something. */
const STALE_AFTER_MS = 60_000;

export interface FreshnessOptions {
  sessions: ShellSessionsStore;
  userEvents: Pick<UserEventRouter, 'on'>;
  realtime: Pick<RealtimeClient, 'open' | 'connectionStatus' | 'onStatusChange'>;
  /** The projects whose sessions report their state. */
  followedProjects: () => ReadonlySet<string>;
}

/**
 * Keeps the lists as the service has them: by what it reports and, where reports may be missing, by
 * asking for what has changed. Returns the end.
 */
export function keepSessionsFresh({
  sessions,
  userEvents,
  realtime,
  followedProjects,
}: FreshnessOptions): () => void {
  const catchUp = () => void sessions.reloadChanged();

  let wasLost = false;
  const stopStatus = realtime.onStatusChange((status) => {
    if (status === 'reconnecting' || status === 'closed') wasLost = true;
    if (status !== 'open' || !wasLost) return;
    wasLost = false;
    catchUp();
  });

  let hiddenSince = document.hidden ? Date.now() : undefined;
  function checkVisibility(): void {
    if (document.hidden) {
      hiddenSince ??= Date.now();
      return;
    }
    const isStale = hiddenSince !== undefined && Date.now() - hiddenSince >= STALE_AFTER_MS;
    hiddenSince = undefined;
    if (isStale) catchUp();
  }
  document.addEventListener('visibilitychange', checkVisibility);

  const poll = setInterval(() => {
    if (!document.hidden && mayMissReports()) catchUp();
  }, POLL_MS);

  /** Something is going on that the service doesn't report to this page. */
  function mayMissReports(): boolean {
    const isOpen = realtime.connectionStatus === 'open';
    const followed = followedProjects();
    return Object.entries(sessions.getState().lists).some(([key, list]) => {
      // Chats outside any project always report.
      const isReported = isOpen && (key === '' || followed.has(key));
      return !isReported && list.some(({ state }) => activeRunStates.includes(state));
    });
  }

  const stopEvents = [
    userEvents.on(STANDALONE_STATE_EVENT, sessions.receive),
    userEvents.on(PROJECT_STATE_EVENT, sessions.receive),
  ];
  realtime.open();

  return () => {
    for (const stop of stopEvents) stop();
    clearInterval(poll);
    document.removeEventListener('visibilitychange', checkVisibility);
    stopStatus();
  };
}
