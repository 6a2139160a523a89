import { APP_ORIGIN, originOf, toAppUrl } from '../../origin.ts';
import type { Frame } from '../../page.ts';
import type { Protocol, Session } from '../protocol.ts';

interface Node {
  parentId: string | null;
  url: string;
  origin: string;
}

export interface Frames {
  /** Follows the frames that this session tells of: a page's own, or those of another site in it. */
  follow: (session: Session) => void;
  /** Asks anew. Events of a new frame may come later than its first request. */
  refresh: () => Promise<void>;
  has: (frameId: string) => boolean;
  get: (frameId: string) => Frame | null;
}

/** A page's frames, kept by what its sessions report. */
export function createFrames(mainFrameId: string): Frames {
  const nodes = new Map<string, Node>([
    [mainFrameId, { parentId: null, url: 'about:blank', origin: 'null' }],
  ]);
  const sessions = new Set<Session>();

  function keep(frame: Protocol.Page.Frame): void {
    const { id, unreachableUrl, urlFragment = '' } = frame;
    // The session of a foreign frame doesn't know in what it lies.
    const parentId = frame.parentId ?? nodes.get(id)?.parentId ?? null;
    const url = toAppUrl((unreachableUrl ?? frame.url) + urlFragment);
    const origin = unreachableUrl ? 'null' : originOf(toAppUrl(frame.securityOrigin));
    // The browser derives the origin from the address alone, though a sandboxed frame has none. The
    // packaged pages embed no page of their own, so an inner frame with their address is such a one.
    const isPretence = parentId !== null && origin === APP_ORIGIN;
    nodes.set(id, { parentId, url, origin: isPretence ? 'null' : origin });
  }

  function keepTree({ frame, childFrames = [] }: Protocol.Page.FrameTree): void {
    keep(frame);
    for (const child of childFrames) keepTree(child);
  }

  function forget(frameId: string): void {
    nodes.delete(frameId);
    for (const [id, node] of nodes) if (node.parentId === frameId) forget(id);
  }

  function get(frameId: string): Frame | null {
    const node = nodes.get(frameId);
    if (!node) return null;
    return {
      url: node.url,
      origin: node.origin,
      parent: node.parentId === null ? null : get(node.parentId),
    };
  }

  return {
    follow(session) {
      sessions.add(session);
      session.on('Page.frameAttached', ({ frameId, parentFrameId }) => {
        if (nodes.has(frameId)) return;
        nodes.set(frameId, { parentId: parentFrameId, url: 'about:blank', origin: 'null' });
      });
      session.on('Page.frameNavigated', ({ frame }) => keep(frame));
      session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
        const node = nodes.get(frameId);
        if (node) nodes.set(frameId, { ...node, url: toAppUrl(url) });
      });
      session.on('Page.frameDetached', ({ frameId, reason }) => {
        // Swapped: it lives on in a session of its own.
        if (reason === 'remove') forget(frameId);
      });
    },
    async refresh() {
      await Promise.all(
        [...sessions].map(async (session) => {
          try {
            keepTree((await session.send('Page.getFrameTree')).frameTree);
          } catch {
            // The frame of this session has gone.
            sessions.delete(session);
          }
        }),
      );
    },
    has: (frameId) => nodes.has(frameId),
    get,
  };
}
