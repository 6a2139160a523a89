import { isOtherOriginUrl, parseLocalPreviewAddress, type PreviewView } from '../model/index.ts';

/** How a frame opens an address. */
export type FrameOpening =
  /** Not at all: a screen tells why. */
  | { kind: 'screen'; view: PreviewView }
  /** The site itself. */
  | { kind: 'outside'; url: string }
  /** A development server, through the service. */
  | { kind: 'service'; port: number; path: string };

export interface FrameConditions {
  /** No development server of the session can be shown. */
  isUnavailable: boolean;
  /** The servers run on this computer. */
  direct: boolean;
  /** What the page's own policy lets into frames; by default everything. */
  embeddable?: (url: string) => boolean;
  /** The browser keeps sign-ins from frames. */
  isSafariLike: boolean;
  pageOrigin: string;
}

export function frameOpening(url: string | null, conditions: FrameConditions): FrameOpening {
  if (url === null) return { kind: 'screen', view: 'empty' };
  const server = parseLocalPreviewAddress(url);
  if (!server) {
    const isApart = isOtherOriginUrl(url, conditions.pageOrigin);
    const mayFrame = isApart && conditions.embeddable?.(url) !== false;
    return mayFrame ? { kind: 'outside', url } : { kind: 'screen', view: 'block' };
  }
  if (conditions.isUnavailable) return { kind: 'screen', view: 'empty' };
  // The service would show the port of that number on the cloud server instead.
  if (conditions.direct) return { kind: 'screen', view: 'block' };
  return conditions.isSafariLike
    ? { kind: 'screen', view: 'auth' }
    : { kind: 'service', ...server };
}
