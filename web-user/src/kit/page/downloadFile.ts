import { safeUrl } from './safeUrl.ts';

/** Has the browser save a file. Nothing happens for an address that isn't safe. */
export function downloadFile(address: string, name: string): void {
  const url = safeUrl(address);
  if (!url) return;
  const link = document.createElement('a');
  Object.assign(link, { href: url, download: name, rel: 'noopener' });
  document.body.append(link);
  link.click();
  link.remove();
}
