// Whatever the agent writes and the service hands over may hold an address that does more than lead
// somewhere. This is the one filter that every address passes before it is linked or opened.

const ALLOWED_SCHEMES = ['http:', 'https:', 'mailto:'];
/** Stands in for the page, so that relative addresses can be told from others. Never resolves. */
const BASE = 'https://page.invalid';

/** Controls, blanks and marks that nobody sees, and behind which a scheme could hide. */
const INVISIBLE = /[\p{Cc} \u00AD\u200B-\u200F\u2028-\u202E\u2060-\u2064\uFEFF\uFFFD]/gu;
const BLANK = /[\p{Cc}\s]/u;

/** The address to use, or an empty text when it isn't safe. */
export function safeUrl(value: unknown): string {
  if (typeof value !== 'string') return '';
  const url = trimBlanks(value.replace(/[\t\n\r]/g, ''));

  const visible = withoutInvisible(url);
  const decoded = withoutInvisible(decode(visible));
  return leadsSomewhere(visible) && leadsSomewhere(decoded) ? withoutFiles(url) : '';
}

/** Some mail programs attach the file that a link names. */
function withoutFiles(url: string): string {
  if (!/^mailto:/i.test(url)) return url;
  const [address, ...fields] = url.split(/[?&]/);
  const kept = fields.filter(
    (field) => !/^\s*(?:x-)?attach/i.test(withoutInvisible(decode(field))),
  );
  return [address, kept.join('&')].filter(Boolean).join('?');
}

/** What a reader sees of an address, for tests that nothing may hide from. Not for use itself. */
export function withoutInvisible(text: string): string {
  return text.replace(INVISIBLE, '');
}

/** An opener that drops unsafe addresses. */
export function withLinkFilter(open: (url: string) => void): (url: string) => void {
  return (value) => {
    const url = safeUrl(value);
    if (url) open(url);
  };
}

/** By hand, since a pattern for the end takes minutes when it meets a long run of blanks. */
function trimBlanks(text: string): string {
  let start = 0;
  let end = text.length;
  while (start < end && BLANK.test(text.charAt(start))) start += 1;
  while (start < end && BLANK.test(text.charAt(end - 1))) end -= 1;
  return text.slice(start, end);
}

function decode(url: string): string {
  try {
    return decodeURIComponent(url);
  } catch {
    return url;
  }
}

function leadsSomewhere(url: string): boolean {
  // Two slashes leave the page's site with whatever scheme the page has.
  if (url === '' || /^[/\\]{2}/.test(url)) return false;
  return URL.canParse(url, BASE) && ALLOWED_SCHEMES.includes(new URL(url, BASE).protocol);
}
