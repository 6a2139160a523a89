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
    const { pageOrigin, embeddable } = conditions;
    const mayFrame =
      isOtherOriginUrl(url, pageOrigin) &&
      !isLessSafe(url, pageOrigin) &&
      embeddable?.(url) !== false;
    return mayFrame ? { kind: 'outside', url } : { kind: 'screen', view: 'block' };
  }
  if (conditions.isUnavailable) return { kind: 'screen', view: 'empty' };
  // The service would show the port of that number on the cloud server instead.
  if (conditions.direct) return { kind: 'screen', view: 'block' };
  return conditions.isSafariLike
    ? { kind: 'screen', view: 'auth' }
    : { kind: 'service', ...server };
}

/** Browsers leave a frame empty whose site is not encrypted while its page is. */
function isLessSafe(url: string, pageOrigin: string): boolean {
  const { protocol, hostname = '' } = URL.parse(url) ?? {};
  // These names never leave the computer.
  const isHere = hostname.endsWith('.localhost');
  return protocol === 'http:' && !isHere && pageOrigin.startsWith('https:');
}
