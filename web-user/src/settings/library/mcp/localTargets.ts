const LOCAL_HOST = /^(?:127\.|10\.|192\.168\.|169\.254\.|172\.(?:1[6-9]|2\d|3[01])\.)/;
const LOCAL_NAMES = new Set(['localhost', '::1', '0.0.0.0']);

/** Whether an address leads to the computer itself or into its own network. */
export function isLocalUrl(text: string): boolean {
  const host = (URL.parse(text)?.hostname ?? '').replace(/^\[|\]$/g, '').toLowerCase();
  return LOCAL_NAMES.has(host) || /\.local(?:host)?$/.test(host) || LOCAL_HOST.test(host);
}

/** Whether a text names a place in the files of one computer, in the way of any system. */
export function isLocalPath(text: string): boolean {
  return /^(?:\/|(?:~|\.\.?)[/\\]|[a-z]:[/\\]|\\\\|file:)/i.test(text);
}
