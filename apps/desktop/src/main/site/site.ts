import { BRAND } from '@qd/brand/brand.ts';
import { QD_SITE_FALLBACK, QD_SITE_PRIMARY } from '../config.ts';

export type SiteId = 'primary' | 'fallback';

/**
 * One deployment of the service. A run chooses one at its start and hands it to whatever needs an
 * address. No address ends in a slash.
 */
export interface Site {
  readonly id: SiteId;
  /** Also of the realtime stream and the health check. */
  readonly apiBase: string;
  readonly gatewayBase: string;
  /** Of the pages that the browser shows for a sign-in. */
  readonly consoleBase: string;
  /** Empty for the primary site, whose feed the package itself names. */
  readonly updateBase: string;
}

export interface Sites {
  primary: Site;
  /** For users in mainland China; null when the build has none. */
  fallback: Site | null;
}

/** The sites of this build. Both know the same accounts. */
export const SITES: Sites = {
  primary: {
    id: 'primary',
    apiBase: withoutEndSlash(QD_SITE_PRIMARY.apiBase),
    gatewayBase: withoutEndSlash(QD_SITE_PRIMARY.gatewayBase),
    consoleBase: withoutEndSlash(QD_SITE_PRIMARY.consoleBase),
    updateBase: '',
  },
  fallback: fallbackSiteOf(QD_SITE_FALLBACK),
};

/** Null unless the build setting names all four addresses. */
export function fallbackSiteOf(setting: unknown): Site | null {
  const fields = (setting ?? {}) as Record<string, unknown>;
  const addressOf = (name: string): string => {
    const address = fields[name];
    const isWeb = typeof address === 'string' && /^https?:\/\//.test(address);
    return isWeb && URL.canParse(address) ? withoutEndSlash(address) : '';
  };

  const site: Site = {
    id: 'fallback',
    apiBase: addressOf('apiBase'),
    gatewayBase: addressOf('gatewayBase'),
    consoleBase: addressOf('consoleBase'),
    updateBase: addressOf('updateBase'),
  };
  return Object.values(site).includes('') ? null : site;
}

/** For the log. */
export function siteHost(site: Site): string {
  return new URL(site.apiBase).host;
}

export function legalLinksOf({ id, gatewayBase }: Site): { terms: string; privacy: string } {
  if (id === 'fallback') {
    return { terms: `${gatewayBase}/legal/terms`, privacy: `${gatewayBase}/legal/privacy` };
  }
  return { terms: BRAND.links.terms, privacy: BRAND.links.privacy };
}

/** Null: the feed that the package names. */
export function updateFeedOf({ updateBase }: Site, channel: string): string | null {
  return updateBase ? `${updateBase}/${channel}` : null;
}

function withoutEndSlash(address: string): string {
  return address.replace(/\/+$/, '');
}
