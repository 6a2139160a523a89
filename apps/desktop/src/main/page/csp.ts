import { isLocalPreviewDomain, isPreviewBaseDomain } from '@qd/core/platform/previewPolicy.ts';

export interface CspOptions {
  apiBase: string;
  /** Of the store that takes uploads; empty when there is none but the service. */
  blobOrigin: string;
  previewDomain: string;
}

/** What the packaged pages may load and reach. */
export function buildCsp({ apiBase, blobOrigin, previewDomain }: CspOptions): string {
  const api = new URL(apiBase);
  const socket = api.origin.replace(/^http/, 'ws');
  const connect = [...uploadOrigins(apiBase, blobOrigin), socket];
  // Pictures may come from every secure site, and a service on this computer has none.
  const pictures = api.protocol === 'https:' ? '' : ` ${api.origin}`;
  const frames = [api.origin, ...previewOrigins(previewDomain), 'blob:'];

  return [
    "default-src 'self'",
    "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: blob: https:${pictures}`,
    "font-src 'self' data:",
    `connect-src 'self' ${connect.join(' ')}`,
    `frame-src ${frames.join(' ')}`,
    "worker-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ');
}

function previewOrigins(domain: string): string[] {
  if (!isPreviewBaseDomain(domain)) return [];
  return [isLocalPreviewDomain(domain) ? `http://*.${domain}:*` : `https://*.${domain}`];
}

/** Where uploads may go: to the service, and to its blob store when that has a proper origin. */
export function uploadOrigins(apiBase: string, blobOrigin: string): string[] {
  const origins = [new URL(apiBase).origin, httpsOrigin(blobOrigin)];
  return [...new Set(origins)].filter((origin) => origin !== null);
}

/** Null unless the address names an https origin and nothing else. */
function httpsOrigin(value: string): string | null {
  const url = URL.parse(value);
  return url?.protocol === 'https:' && url.href === `${url.origin}/` ? url.origin : null;
}
