/*
 * Fetches what the desktop preview needs: a picture that is asked for again and again, and a state
 * that is asked for once per server. The polling is a chain in which each answer sets the delay
 * for the next request, and an answer without a delay ends it. Both hooks take a flag and send
 * nothing while it is off.
 */
import type { DesktopStatus } from '@qd/contracts/desktop.ts';
import { useEffect, useState } from 'react';
import { useServices } from '#app/services/ServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import {
  isRuntimeOutdated,
  upstreamRetrySeconds,
  useDesktopServer,
} from '../desktop-connection/index.ts';

const SNAPSHOT_POLL_MS = 15_000;
const SNAPSHOT_WIDTH = 480;

export type Snapshot =
  | { phase: 'loading' | 'starting' | 'unsupported' | 'none' }
  | { phase: 'ok'; src: string };

/** What is on the desktop, every few seconds. Nobody asks for pictures while the page is hidden. */
export function useDesktopSnapshot(enabled: boolean): Snapshot {
  const { call } = useServices();
  const { workspaceId } = useDesktopServer();
  const [snapshot, setSnapshot] = useState<Snapshot>({ phase: 'loading' });

  useEffect(() => {
    if (!enabled) return undefined;
    // Belongs to this run of the effect. Cleanup clears it, so an answer still under way is
    // dropped and can't set a new timer.
    let isOpen = true;
    let timer: ReturnType<typeof setTimeout> | undefined;

    async function refresh(): Promise<void> {
      // A hidden page skips the request but keeps the chain going, and looks again after 15
      // seconds.
      const next = document.hidden ? { delayMs: SNAPSHOT_POLL_MS } : await take();
      if (!isOpen) return;
      const { snapshot: taken } = next;
      // A picture stays while the desktop has no newer one.
      if (taken)
        setSnapshot((shown) =>
          taken.phase === 'starting' && shown.phase === 'ok' ? shown : taken,
        );
      // The timer is set after the answer has come, so a slow request never overlaps the next one.
      if (next.delayMs) timer = setTimeout(() => void refresh(), next.delayMs);
    }

    async function take(): Promise<NextStep> {
      try {
        const request = { workspace_id: workspaceId, w: SNAPSHOT_WIDTH };
        // No retry by the caller, because the chain itself decides when to ask again.
        const { content_type, image_base64 } = await call('preview.GetDesktopSnapshot', request, {
          retry: false,
        });
        const src = `data:${content_type};base64,${image_base64}`;
        return { snapshot: { phase: 'ok', src }, delayMs: SNAPSHOT_POLL_MS };
      } catch (error) {
        // Without a delay the chain stops here, until the effect runs anew.
        if (isRuntimeOutdated(error)) return { snapshot: { phase: 'unsupported' } };
        const seconds = upstreamRetrySeconds(error);
        if (seconds === undefined)
          return { snapshot: { phase: 'none' }, delayMs: SNAPSHOT_POLL_MS };
        // The service's own wait replaces the usual interval: 10 seconds become 10,000 ms.
        return { snapshot: { phase: 'starting' }, delayMs: seconds * 1_000 };
      }
    }

    void refresh();
    return () => {
      isOpen = false;
      clearTimeout(timer);
    };
  }, [enabled, call, workspaceId]);

  // The state isn't reset when the flag goes off, so an earlier picture is kept from view here.
  return enabled ? snapshot : { phase: 'none' };
}

interface NextStep {
  snapshot?: Snapshot;
  /** Absent when there is nothing more to wait for. */
  delayMs?: number;
}

/** The desktop's state as it was when the cloud server was first seen running. */
export function useDesktopReadiness(enabled: boolean): DesktopStatus['state'] | undefined {
  const { call } = useServices();
  const { workspaceId } = useDesktopServer();
  // Asked again just when the workspace, the flag or `call` changes. Later changes of the
  // desktop's state don't show here.
  const { data } = useAsyncData(async () => {
    if (!enabled) return undefined;
    const params = { workspace_id: workspaceId };
    return call('preview.GetDesktopStatus', params, { retry: false });
  }, [call, workspaceId, enabled]);
  return data?.state;
}
