/** What the service's shell page reports of the site that it frames. */
export const PREVIEW_FRAME_STATUSES = [
  'ok',
  'unreachable',
  'upstream_error',
  'frame_blocked',
  'env_not_ready',
  'auth_blocked',
] as const;
export type PreviewFrameStatus = (typeof PREVIEW_FRAME_STATUSES)[number];

/**
 * What a preview tab shows.
 *
 *   empty   no address, or no preview possible
 *   load    opening, until the page says where it is
 *   ok      the page
 *   down    the development server can't be reached
 *   block   the site may not be shown in the panel
 *   auth    this browser can't show previews in the panel
 */
export type PreviewView = 'empty' | 'load' | 'ok' | 'down' | 'block' | 'auth';

/**
 * What a site may do in a frame. It keeps its own origin, which is never the interface's, and can't
 * lead the app elsewhere.
 */
export const PREVIEW_FRAME_SANDBOX =
  'allow-scripts allow-forms allow-same-origin allow-popups allow-modals allow-downloads';

/** How long a frame may stay in `load` before it opens again or gives up. */
export const PREVIEW_LOAD_TIMEOUT_MS = 15_000;
/** How often a frame opens again by itself when its shell page says nothing. */
export const PREVIEW_PREPARE_RETRIES = 2;

export function previewStatusView(status: PreviewFrameStatus): PreviewView {
  switch (status) {
    case 'ok':
    // The server answers, if only with an error page, which is then shown.
    case 'upstream_error':
      return 'load';
    case 'frame_blocked':
      return 'block';
    case 'auth_blocked':
      return 'auth';
    default:
      return 'down';
  }
}

/** Such a browser keeps sign-ins from frames, so that previews through the service fail there. */
export function isSafariLikeBrowser(userAgent = globalThis.navigator?.userAgent ?? ''): boolean {
  if (!userAgent.includes('AppleWebKit')) return false;
  // On these devices every browser is built on the same engine, whatever its name.
  if (/iPhone|iPad|iPod/.test(userAgent)) return true;
  return !/Chrome|Chromium|CriOS|Edg|OPR|Firefox|FxiOS|Android/.test(userAgent);
}
