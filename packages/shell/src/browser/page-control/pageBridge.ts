import type { Frame } from '../../page.ts';
import { type BridgeHost, createBridgeHost } from './bridgeHost.ts';
import type { BridgeOptions } from '../page/installBridge.ts';
import type { Session } from '../protocol.ts';

/** What the host gives its page. */
export interface PageBridgeSetUp {
  /** The host's bridge script. */
  script: string;
  sockets: () => BridgeOptions['sockets'];
  onCall: (frame: Frame | null, channel: string, args: unknown[]) => Promise<unknown>;
}

export interface PageBridgeOptions extends PageBridgeSetUp {
  mainFrame: () => Frame;
  /** Gets what has to be done before the next load. */
  install: (command: Promise<unknown>) => void;
  onError: (error: Error) => void;
}

/** The page's bridge, also across the browsers that have the page one after the other. */
export interface PageBridge {
  /** Before the host's page goes to an address of this origin. */
  installFor: (origin: string, session: Session, mainFrameId: string) => void;
  send: (channel: string, payload: unknown) => void;
  hasReceivedPath: (path: string) => boolean;
  /** The browser has lost the page. */
  detach: () => void;
}

export function createPageBridge(options: PageBridgeOptions): PageBridge {
  const { script, sockets, onCall, mainFrame, install, onError } = options;
  const receivedPaths = new Set<string>();
  let host: BridgeHost | null = null;
  let ownOrigin: string | null = null;

  return {
    /** It belongs to the origin that the host has loaded: no other page gets it. */
    installFor(origin, session, mainFrameId) {
      if (origin === ownOrigin) return;
      ownOrigin = origin;
      host?.remove();
      host = createBridgeHost({
        session,
        mainFrameId,
        origin,
        script,
        sockets: sockets(),
        install,
        onCall: (channel, args) => onCall(mainFrame(), channel, args),
        onPath: (path) => receivedPaths.add(path),
        onError,
      });
    },
    send: (channel, payload) => host?.send(channel, payload),
    hasReceivedPath: (path) => receivedPaths.has(path),
    detach() {
      host = null;
      ownOrigin = null;
    },
  };
}
