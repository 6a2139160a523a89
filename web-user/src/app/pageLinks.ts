import { BRAND } from '@qd/brand/brand.ts';
import type { AppInfo } from '@qd/core/ipc/records.ts';
import { pageHost, siteUrlFor } from './services/siteHosts.ts';

// Addresses that several screens lead to.

/** The account page, which the service has beside the interface. */
export const ACCOUNT_URL = '/account/';

/** An address of the site in full. The desktop app's own pages have no such address; its site has. */
export function siteAddress(href: string, { site }: Pick<AppInfo, 'site'>): string {
  return new URL(href, site?.apiBase ?? window.location.href).href;
}

/** Its balance card. Whoever has to top up begins there, never on a page of somebody else. */
export const TOPUP_HREF = `${ACCOUNT_URL}#/balance`;

/** The page of the cloud server, inside the interface. */
export const COMPUTER_HREF = '#/computer';

/** The route of a project's files: of one folder or file with a path. */
export function projectTreePath(projectId: string, path = ''): string {
  return `/projects/${projectId}/tree${path && `?path=${encodeURIComponent(path)}`}`;
}

/** Terms and privacy policy as the given site has them. */
export function legalLinks(siteHost = pageHost()): { terms: string; privacy: string } {
  const { terms, privacy } = BRAND.links;
  return { terms: siteUrlFor(terms, siteHost), privacy: siteUrlFor(privacy, siteHost) };
}

/** The product's documentation as the given site has it. */
export function docsUrl(siteHost = pageHost()): string {
  return siteUrlFor(BRAND.links.docs, siteHost);
}
