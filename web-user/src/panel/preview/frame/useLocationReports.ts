import { useRef } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import { previewStore, type PreviewTab } from '../model/index.ts';

/**
 * Tells the preview store where the page of a tab is. The first address after each opening is the one
 * on which the load has settled, so it gets no place of its own in the history.
 */
export function useLocationReports(sessionId: string, { id, load }: PreviewTab) {
  const settledLoad = useRef<number>(undefined);
  return useLatest((url: string | undefined, title?: string): void => {
    const address = url ?? previewStore.get(sessionId).pv.tabs.find((tab) => tab.id === id)?.cur;
    if (!address) return;
    const push = settledLoad.current === load;
    if (url) settledLoad.current = load;
    previewStore.navigated(sessionId, id, address, title, push);
  });
}
