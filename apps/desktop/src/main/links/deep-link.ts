import { BRAND } from '@qd/brand/brand.ts';
import { appIdentity } from '@qd/brand/identity.ts';
import type { ConnectorCallback } from '@qd/core/ipc/records.ts';
import { APP_VARIANT } from '../config.ts';

export type DeepLink =
  | { kind: 'session'; sessionId: string; seq?: number }
  | { kind: 'connector-callback'; callback: ConnectorCallback };

export const DEEP_LINK_SCHEMES: readonly string[] = BRAND.desktop.schemes;
/** A beta stands beside the main app, so it leaves the main schemes alone. */
export const BETA_DEEP_LINK_SCHEMES: readonly string[] = appIdentity(BRAND, 'beta', false).schemes;
/** The schemes of this build. */
export const LINK_SCHEMES = deepLinkSchemes(APP_VARIANT);

const SESSION_ID = /^[A-Za-z0-9_-]{1,128}$/;
/** A connector's name or the reason of its failure. */
const TOKEN = /^[A-Za-z0-9_.-]{1,64}$/;
const FINISH_MAX = 1024;

export function deepLinkSchemes(variant: string): readonly string[] {
  return variant === 'beta' ? BETA_DEEP_LINK_SCHEMES : DEEP_LINK_SCHEMES;
}

/** Picks a link out of a command line. */
export function isDeepLink(text: string, schemes = DEEP_LINK_SCHEMES): boolean {
  return schemes.some((scheme) => text.startsWith(`${scheme}://`));
}

/** Null for whatever is no link of these schemes. */
export function parseDeepLink(text: string, schemes = DEEP_LINK_SCHEMES): DeepLink | null {
  const url = URL.parse(text);
  if (!url || !schemes.includes(url.protocol.slice(0, -1))) return null;

  switch (url.host) {
    case 'session': {
      const sessionId = url.pathname.replace(/^\//, '');
      if (!SESSION_ID.test(sessionId)) return null;
      const seq = Number(url.searchParams.get('seq'));
      return { kind: 'session', sessionId, ...(Number.isInteger(seq) && seq > 0 && { seq }) };
    }
    case 'oauth': {
      const callback = parseConnectorCallback(url);
      return callback && { kind: 'connector-callback', callback };
    }
    default:
      return null;
  }
}

/** Null without a connector. An unreadable status is an error, so that the page stops waiting. */
export function parseConnectorCallback({ pathname, searchParams }: URL): ConnectorCallback | null {
  const provider = providerOf(pathname, searchParams);
  if (!TOKEN.test(provider)) return null;

  switch (searchParams.get('status')) {
    case 'connected':
      return { provider, status: 'connected' };
    case 'pending': {
      const finish = searchParams.get('finish');
      const isUsable = finish && finish.length <= FINISH_MAX;
      return { provider, status: 'pending', ...(isUsable && { finish }) };
    }
    case 'error': {
      const reason = searchParams.get('reason') ?? '';
      return { provider, status: 'error', reason: TOKEN.test(reason) ? reason : 'internal' };
    }
    default:
      return { provider, status: 'error', reason: 'invalid_callback' };
  }
}

function providerOf(pathname: string, query: URLSearchParams): string {
  switch (pathname) {
    case '/github/callback':
      return 'github';
    case '/gmail/callback':
      return 'gmail';
    case '/connector/callback':
      return query.get('connector') ?? '';
    default:
      return '';
  }
}
