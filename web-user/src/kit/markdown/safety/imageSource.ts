import { safeUrl, withoutInvisible } from '../../page/safeUrl.ts';

/** Where an image comes from: an address that may load as it is, or a file that somebody resolves. */
export type ImageSource = { kind: 'remote'; url: string } | { kind: 'local'; path: string };

// Never SVG: opened on its own, such an image is a document with scripts.
const DATA_IMAGE = /^data:image\/(?:png|jpeg|gif|webp);base64,[a-z0-9+/]+=*$/i;
const SCHEME = /^[a-z][a-z0-9+.-]*:/i;
const CONTROL = /\p{Cc}/u;

/** What the source of a Markdown image means; null when it must not load. */
export function imageSource(source: string): ImageSource | null {
  const address = trimControls(source);
  const visible = withoutInvisible(address);

  if (DATA_IMAGE.test(visible)) return { kind: 'remote', url: visible };
  if (/^https:/i.test(visible)) {
    const url = safeUrl(address);
    return /^https:/i.test(url) ? { kind: 'remote', url } : null;
  }
  if (visible === '' || /^[/\\]{2}/.test(visible)) return null;

  const path = /^file:/i.test(visible) ? pathOfFileUrl(visible) : pathOfReference(address, visible);
  return path && !CONTROL.test(path) ? { kind: 'local', path } : null;
}

/** Whether a resolver's answer may be shown. */
export function isResolvedImageUrl(url: string): boolean {
  return /^blob:/i.test(url) || DATA_IMAGE.test(url);
}

function pathOfFileUrl(address: string): string | null {
  const url = URL.parse(address);
  // Another computer would be asked for the file, and be told who asks. This one has no host.
  return url?.host === '' ? decode(url.pathname) : null;
}

function pathOfReference(address: string, visible: string): string | null {
  if (SCHEME.test(visible)) return null;
  const path = address.replace(/[?#].*$/s, '');
  return decode(path) ?? path;
}

function decode(text: string): string | null {
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}

function trimControls(text: string): string {
  let start = 0;
  let end = text.length;
  while (start < end && text.charCodeAt(start) <= 0x20) start += 1;
  while (start < end && text.charCodeAt(end - 1) <= 0x20) end -= 1;
  return text.slice(start, end);
}
