// A development server is named by its port alone: wherever it runs, and whatever address the service
// gives its frame, the preview keeps it as `http://localhost:PORT/…`.

const LOCAL_HOST = String.raw`(?:localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1\])(?::\d+)?(?=[/?#]|$)`;
const BEGINS_LOCAL = new RegExp(`^${LOCAL_HOST}`, 'i');
const LOCAL_URL = new RegExp(`^https?://${LOCAL_HOST}`, 'i');
const WEB_URL = /^https?:\/\//i;
/** A colon before a digit begins a port. */
const OTHER_SCHEME = /^[a-z][a-z\d+.-]*:(?!\d)/i;

export interface LocalPreviewAddress {
  port: number;
  /** With query and fragment. Begins with a slash. */
  path: string;
}

export function isLocalPreviewAddress(url: string): boolean {
  return LOCAL_URL.test(url);
}

export function parseLocalPreviewAddress(url: string): LocalPreviewAddress | null {
  const address = isLocalPreviewAddress(url) ? URL.parse(url) : null;
  if (!address) return null;
  const { protocol, port, pathname, search, hash } = address;
  return {
    port: Number(port || (protocol === 'https:' ? 443 : 80)),
    path: pathname + search + hash,
  };
}

/** The same address as this computer's browsers open it; null for one that isn't local. */
export function directLocalPreviewUrl(url: string): string | null {
  const address = isLocalPreviewAddress(url) ? URL.parse(url) : null;
  if (!address) return null;
  // A server that listens on all interfaces.
  if (address.hostname === '0.0.0.0') address.hostname = '127.0.0.1';
  return address.href;
}

/** The address under which the preview keeps a page of a development server. */
export function localPreviewUrl(port: number, path = '/'): string {
  return new URL(`http://localhost:${port}/${path.replace(/^[\s/\\]+/, '')}`).href;
}

/** An address as it is shown. */
export function previewAddressLabel(url?: string | null): string {
  return (url ?? '').replace(/^https?:\/\//, '').replace(/\/$/, '');
}

/**
 * An address as the user can change it: as it is shown, unless it would then be read as one with the
 * other scheme. So an unencrypted site names its own.
 */
export function editablePreviewAddress(url: string | null): string {
  const label = previewAddressLabel(url);
  const reread = parsePreviewAddress(label);
  const isSame =
    reread === null ||
    ('url' in reread && URL.parse(reread.url)?.protocol === URL.parse(url ?? '')?.protocol);
  return isSame ? label : (url ?? '');
}

/** Whether a frame with this address is kept apart from the interface by the browser. */
export function isOtherOriginUrl(url: string, pageOrigin?: string): boolean {
  const address = /^https?:\/\/[^/?#\s]/i.test(url) ? URL.parse(url) : null;
  if (!address) return false;
  return !pageOrigin || pageOrigin === 'null' || address.origin !== pageOrigin;
}

/** What the user typed as an address. Null for nothing. */
export function parsePreviewAddress(typed: string): { url: string } | { err: true } | null {
  const trimmed = typed.trim();
  if (!trimmed) return null;
  // A port, perhaps with a path.
  const text = /^\d{2,5}(?=[/?#]|$)/.test(trimmed) ? `localhost:${trimmed}` : trimmed;
  if (WEB_URL.test(text)) return webAddress(text);
  if (BEGINS_LOCAL.test(text)) return webAddress(`http://${text}`);
  return OTHER_SCHEME.test(text) ? { err: true } : webAddress(`https://${text}`);
}

function webAddress(text: string): { url: string } | { err: true } {
  const address = URL.parse(text);
  // Some browsers take words for a host, and write their blanks as %20.
  return address && !address.hostname.includes('%') ? { url: address.href } : { err: true };
}
