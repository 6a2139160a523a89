import { lookUp } from '@qd/core/lookUp.ts';

// The service runs on two sites with the same accounts. Links that the brand gives for the primary
// site lead to their counterparts while the interface works against the second one.

// Settings of the deployment.
const SECOND_SITE_DOMAIN = 'cn.tolvenar.example';

/** Hosts of the primary site and their counterparts on the second one. */
const SITE_HOST_ALIASES: Readonly<Record<string, string>> = {
  'api.tolvenar.example': 'api.cn.tolvenar.example',
  'console.tolvenar.example': 'console.cn.tolvenar.example',
  'cloud.tolvenar.example': 'cloud.cn.tolvenar.example',
  'updates.tolvenar.example': 'updates.cn.tolvenar.example',
  // The second site has no pages of its own for visitors. Its API serves the few that are linked.
  'tolvenar.example': 'api.cn.tolvenar.example',
};

/** With the port, if any. Empty where there is no page. */
export function pageHost(): string {
  return globalThis.location?.host ?? '';
}

export function isSecondSiteHost(host: string): boolean {
  const name = host.toLowerCase().replace(/:\d*$/, '');
  return name === SECOND_SITE_DOMAIN || name.endsWith(`.${SECOND_SITE_DOMAIN}`);
}

/** The host and, when it has one, its counterpart on the other site. */
export function siteHostAliases(host: string): string[] {
  const name = host.toLowerCase();
  const onSecond = lookUp(SITE_HOST_ALIASES, name);
  const onPrimary = Object.keys(SITE_HOST_ALIASES).find((key) => SITE_HOST_ALIASES[key] === name);
  const counterpart = onSecond ?? onPrimary;
  return counterpart === undefined ? [name] : [name, counterpart];
}

/** A link of the primary site as the given site has it. Other links stay as they are. */
export function siteUrlFor(link: string, siteHost = pageHost()): string {
  const url = link.trim();
  if (!isSecondSiteHost(siteHost)) return url;
  return url.replace(
    /^(https:\/\/)([a-z\d.-]+)(?=[/?#]|$)/i,
    (start, scheme: string, host: string) => {
      const counterpart = lookUp(SITE_HOST_ALIASES, host.toLowerCase());
      return counterpart === undefined ? start : scheme + counterpart;
    },
  );
}

/** The same for links to the console and the documentation. */
export const consoleUrlForSite = siteUrlFor;

/** The site that an address belongs to, for pages whose own host says nothing of it. */
export function consoleHostOf(url: string, fallbackHost = pageHost()): string {
  return URL.canParse(url) ? new URL(url).host : fallbackHost;
}

/**
 * The service's host by the name that links in messages use: on the second site, that of the primary
 * one. Nothing when the address has no host.
 */
export function serverHostOf(url: () => string): string | undefined {
  try {
    const { host } = new URL(url());
    const name = isSecondSiteHost(host) ? (siteHostAliases(host)[1] ?? host) : host;
    return name || undefined;
  } catch {
    return undefined;
  }
}
