/** What host code sees of the packaged pages: every address, frame and origin of theirs. */
export const APP_ORIGIN = 'app://bundle';

/**
 * What the browser sees in its place: it refuses custom schemes, and nobody can own a name below
 * `.invalid`. Only the runtime's own code translates between the two.
 */
export const PAGE_ORIGIN = 'https://bundle.invalid';

export function toPageUrl(url: string): string {
  return swapOrigin(url, APP_ORIGIN, PAGE_ORIGIN);
}

export function toAppUrl(url: string): string {
  return swapOrigin(url, PAGE_ORIGIN, APP_ORIGIN);
}

/** The address's origin; "null" when it is opaque or the address doesn't parse. */
export function originOf(url: string): string {
  if (url.startsWith('blob:')) return originOf(url.slice('blob:'.length));
  const parsed = URL.parse(url);
  // `URL` takes the origin of every scheme outside the web's own for opaque, the app's included.
  if (parsed?.protocol === 'app:' && parsed.host !== '')
    return `app://${parsed.host.toLowerCase()}`;
  return parsed?.origin ?? 'null';
}

/** Opaque origins equal no other, so two "null" are not the same. */
export function isSameOrigin(a: string, b: string): boolean {
  return a === b && a !== 'null';
}

function swapOrigin(url: string, from: string, to: string): string {
  if (url.startsWith('blob:')) return `blob:${swapOrigin(url.slice('blob:'.length), from, to)}`;
  const isOrigin =
    url === from || (url.startsWith(from) && '/?#'.includes(url.charAt(from.length)));
  return isOrigin ? to + url.slice(from.length) : url;
}
