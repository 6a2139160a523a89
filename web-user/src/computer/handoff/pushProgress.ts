import { lookUp } from '@qd/core/lookUp.ts';
import type { SyncPort } from '@qd/core/platform/sync.ts';
import { createStore, withEntry, withoutEntry } from '@qd/core/stores/store.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { useStore } from '#app/useStore.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { handoffTexts as texts } from './handoffTexts.ts';

/** The files of a chat that are on their way to the cloud server. */
export interface PushProgress {
  filesDone: number;
  filesTotal: number;
}

const LONGEST_PUSH_MS = 600_000;

/** By session. They outlive the page of the chat. */
const pushes = createStore<{ bySession: Readonly<Record<string, PushProgress>> }>({
  bySession: {},
});
const trackers = new Map<string, () => void>();

export function usePushProgress(sessionId: string): PushProgress | undefined {
  return useStore(pushes, ({ bySession }) => lookUp(bySession, sessionId));
}

export function pushProgressText({ filesDone, filesTotal: total }: PushProgress): TextPair {
  if (total <= 0) return texts.syncing;
  return formatPair(texts.syncingCount, { done: Math.min(filesDone, total), total });
}

/** Follows the files until they are there, or can't be. */
export function trackPushProgress(sync: Pick<SyncPort, 'onEvent'>, sessionId: string): void {
  stopPushProgress(sessionId);
  const show = (progress: PushProgress) =>
    pushes.setState(({ bySession }) => ({ bySession: withEntry(bySession, sessionId, progress) }));
  show({ filesDone: 0, filesTotal: 0 });

  const scheduler = sharedScheduler();
  const removeListener = sync.onEvent((event) => {
    if (!('direction' in event && 'sessionId' in event)) return;
    if (event.sessionId !== sessionId || event.direction !== 'push') return;
    if (event.kind !== 'progress') return stopPushProgress(sessionId);
    show({ filesDone: event.filesDone, filesTotal: event.filesTotal });
  });
  const timer = scheduler.setTimeout(() => stopPushProgress(sessionId), LONGEST_PUSH_MS);
  trackers.set(sessionId, () => {
    removeListener();
    scheduler.clearTimeout(timer);
    trackers.delete(sessionId);
    pushes.setState(({ bySession }) => ({ bySession: withoutEntry(bySession, sessionId) }));
  });
}

export function stopPushProgress(sessionId: string): void {
  trackers.get(sessionId)?.();
}
