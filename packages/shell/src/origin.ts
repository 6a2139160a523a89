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

function swapOrigin(url: string, from: string, to: string): string {
  const isOrigin =
    url === from || (url.startsWith(from) && '/?#'.includes(url.charAt(from.length)));
  return isOrigin ? to + url.slice(from.length) : url;
}
