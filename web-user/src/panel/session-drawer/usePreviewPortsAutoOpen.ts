/*
 * Brings the servers of a session's project into its preview, from three sources. Ports already
 * served are fetched once per subscription and only listed. Ports announced by an event go through
 * `receive`, which either opens the preview and the drawer's side or falls back to listing. A
 * preview asked for in the router's state is opened regardless of those conditions. All three
 * write to `previewStore` under the session's id.
 */
import type { PortPreview, PreviewPortsChangedEvent } from '@qd/contracts/preview.ts';
import type { Session } from '@qd/contracts/session.ts';
import { isRecord } from '@qd/core/json.ts';
import { selectDrawerLayout } from '@qd/core/stores/drawer.ts';
import { useEffect, type RefObject } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { DEFAULT_DRAWER_WIDTH, type DrawerSide } from '#app/drawer/index.ts';
import { useServices } from '#app/services/ServicesProvider.tsx';
import { useLatest } from '#kit/ui/index.ts';
import { parsePreviewLink } from '../preview-links/previewLink.ts';
import {
  localPreviewUrl,
  previewRunSite,
  previewStore,
  shouldAutoOpenPreview,
} from '../preview/model/index.ts';

export interface PreviewPortsOptions {
  /**
   * While it is undefined, no ports are followed.
   */
  session: Session | undefined;
  sessionId: string;
  /** An inactive pane of the split view. */
  mirror: boolean;
  pane: boolean;
  side: DrawerSide | null;
  setSide: (side: DrawerSide) => void;
  /** Counts the finished turns. */
  turn: number;
  pageRef: RefObject<HTMLElement | null>;
}

/** Opens what the agent begins to serve, unless the user is busy with something else. */
export function usePreviewPortsAutoOpen(options: PreviewPortsOptions): void {
  const { session, sessionId, mirror } = options;
  const { api, stores } = useAppServices();
  const { userEvents } = useServices();
  // The event handler reads side, turn and width through this ref. As dependencies of the effect
  // they would renew the subscription and fetch the list again at each change.
  const latest = useLatest(options);
  useAskedPreview(options);

  // The ports of other machines aren't those of the project's server.
  const isFollowing = session && !mirror && previewRunSite(session, null) === 'cloud';
  // Doubles as the switch of the effect: undefined means no request and no subscription. Being a
  // string, it stays equal when the session object is replaced.
  const projectId = isFollowing ? session.project_id : undefined;
  useEffect(() => {
    if (!projectId) return undefined;
    // Set to false by the cleanup, so an answer that arrives after a change of session or project
    // adds nothing.
    let isCurrent = true;

    async function noteKnownPorts(project_id: string): Promise<void> {
      const { previews } = await api.call('preview.ListPorts', { project_id });
      // Read after the answer, so that a site which an event has brought in meanwhile is found
      // here and not noted twice.
      const { list } = previewStore.get(sessionId).pv;
      for (const preview of isCurrent ? previews : []) {
        const url = localPreviewUrl(preview.port);
        if (!isOf(sessionId, preview) || list.some((site) => site.url === url)) continue;
        previewStore.note(sessionId, url, titleOf(preview));
      }
    }
    // The list is a convenience: sites that open later get into it all the same.
    noteKnownPorts(projectId).catch(() => undefined);

    const stop = userEvents.on('preview.ports_changed', ({ payload }) => {
      // Events of other projects arrive here as well.
      if (!isRecord(payload) || payload.project_id !== projectId) return;
      const { added, ports } = payload as unknown as PreviewPortsChangedEvent;
      for (const port of added) {
        const preview = ports.find((entry) => entry.port === port && isOf(sessionId, entry));
        const { width = DEFAULT_DRAWER_WIDTH } = selectDrawerLayout(stores.drawer.getState());
        if (preview) receive(preview, latest.current, width);
      }
    });
    return () => {
      isCurrent = false;
      stop();
    };
  }, [api, stores, userEvents, projectId, sessionId, latest]);
}

/**
 * Decides at the moment of the event, with the options and widths of that moment. A server that
 * may not open is still listed, so the user can reach it.
 */
function receive(preview: PortPreview, options: PreviewPortsOptions, panelWidth: number): void {
  const { sessionId, mirror, pane, side, setSide, turn, pageRef } = options;
  const url = localPreviewUrl(preview.port);
  // For port 3000 in turn 1 this is `1:localhost:3000`. A server that restarts within the turn
  // thus opens once, and may open again after the next turn.
  const key = `${turn}:${new URL(url).host}`;
  const { closedByUser, auto } = previewStore.get(sessionId);
  const isWanted = shouldAutoOpenPreview({
    viewing: document.visibilityState === 'visible' && !mirror,
    split: pane,
    otherPanel: side !== null && side !== 'preview',
    closedByUser,
    pageWidth: pageRef.current?.clientWidth ?? 0,
    panelWidth,
    alreadyAuto: auto.has(key),
  });
  // The key is not marked on this path, so a later event in the same turn can still open the
  // server once the obstacle is gone.
  if (!isWanted || isWritingInPreview()) {
    previewStore.note(sessionId, url, titleOf(preview));
    return;
  }
  previewStore.markAuto(sessionId, key);
  previewStore.open(sessionId, url, titleOf(preview));
  setSide('preview');
}

/** A note on a page or an address. It is lost when another tab comes to the front. */
function isWritingInPreview(): boolean {
  // A textarea counts even without focus, an input only while it has it.
  return document.querySelector('#qd-preview-panel :is(textarea, input:focus)') !== null;
}

/** Shows the preview that the way to this page asked for, once. */
function useAskedPreview({ sessionId, mirror, setSide }: PreviewPortsOptions): void {
  const { pathname, search, state } = useLocation();
  const navigate = useNavigate();
  const show = useLatest(setSide);
  const asked = isRecord(state) && isRecord(state.openPreview) ? state.openPreview : undefined;

  useEffect(() => {
    // An inactive pane leaves the request in the state. The effect runs again when `mirror`
    // changes, and shows it then.
    if (!asked || mirror) return;
    const { port, path, title } = asked as { port: number; path?: string; title?: string };
    previewStore.open(sessionId, localPreviewUrl(port, path || '/'), title);
    show.current('preview');
    // Replaces the entry by one without state, which makes `asked` undefined. Otherwise coming
    // back to this entry would open the preview again.
    void navigate(pathname + search, { replace: true });
  }, [asked, mirror, sessionId, pathname, search, navigate, show]);
}

/**
 * A port without an owner counts as belonging to whichever session asks.
 */
function isOf(sessionId: string, { session_id: owner }: PortPreview): boolean {
  return !owner || owner === sessionId;
}

function titleOf({ preview_url: link }: PortPreview): string | undefined {
  return parsePreviewLink(link)?.title;
}
