/**
 * Which addresses the app shows inside itself and which it leaves to the system browser. The host
 * and the desktop page decide by these same tests.
 */
export interface PreviewPolicy extends PreviewSite {
  /** Page of the host's test mode, whose whole origin counts as a preview. */
  testUrl?: string;
}

export interface PreviewSite {
  apiBase: string;
  /**
   * Previews of sessions stand on hosts below it. With an invalid one there are none. A gateway on
   * this machine, below `.localhost`, speaks http on any port.
   */
  previewDomain: string;
}

/** A preview comes from the service; an external view shows any other site. */
export type PreviewKind = 'preview' | 'external';

const PORT = String.raw`\d+-[a-z0-9]+`;
const DESK = 'desk-[a-z0-9]+';
const ID = '[a-z0-9]{26}';
const SHARE = 's-[a-z0-9]+';
/** What stands before the preview domain. All but a share may name a relay behind it. */
const GATEWAY_LABEL = new RegExp(
  String.raw`^(?:${SHARE}|(?:${PORT}|${DESK}|${ID})(?:\.[a-z][a-z0-9]{1,15})?)$`,
);
const SHARE_LABEL = new RegExp(`^${SHARE}$`);
const SUBFRAME_SCHEMES = ['http:', 'https:', 'about:', 'data:', 'blob:'];

/** How a native view shows the address; null: not at all. */
export function previewKindOf(url: string, policy: PreviewPolicy): PreviewKind | null {
  if (isAllowedPreviewUrl(url, policy)) return 'preview';
  return isExternalBrowseUrl(url, policy) ? 'external' : null;
}

/** What becomes of a navigation or redirect in a native view. "external": the system browser's. */
export function nativeNavigation(
  kind: PreviewKind,
  url: string,
  isMainFrame: boolean,
  policy: PreviewPolicy,
): 'allow' | 'external' | 'block' {
  const address = URL.parse(url);
  if (!address) return 'block';
  if (!isMainFrame) {
    const mayLoad = SUBFRAME_SCHEMES.includes(address.protocol) && !isShareUrl(address, policy);
    return mayLoad ? 'allow' : 'block';
  }

  const isOwn = kind === 'preview' ? isAllowedPreviewUrl : isAllowedExternalNavigation;
  if (isOwn(url, policy)) return 'allow';
  return isWeb(address) || address.protocol === 'mailto:' ? 'external' : 'block';
}

/** Whether a frame of the interface may go there. Addresses without a network are harmless. */
export function isAllowedFrameNavigation(url: string, site: PreviewSite): boolean {
  return !/^(?:https?|wss?):/i.test(url) || isServicePreview(url, site);
}

/** Whether a link may open in the app's own browser at all. */
export function isEmbeddableUrl(url: string, site: PreviewSite): boolean {
  return isFrameEmbeddableUrl(url, site) || isExternalBrowseUrl(url, site);
}

/** Whether it is an outside site, which takes a native view in place of a frame. */
export function isExternalBrowseUrl(url: string, site: PreviewSite): boolean {
  return isAllowedExternalNavigation(url, site) && !isServicePreview(url, site);
}

/** At least two labels, in lower case. */
export function isPreviewBaseDomain(domain: string): boolean {
  const label = '(?!-)[a-z0-9-]{1,63}(?<!-)';
  return domain.length <= 253 && new RegExp(String.raw`^${label}(?:\.${label})+$`).test(domain);
}

/** Its hosts are this machine, which no certificate names. */
export function isLocalPreviewDomain(domain: string): boolean {
  return domain.endsWith('.localhost') && isPreviewBaseDomain(domain);
}

/** The user agent without the app's own token, so that outside sites see an ordinary browser. */
export function browserUserAgent(userAgent: string, appName: string): string {
  const [start = '', ...others] = userAgent.split(` ${appName}/`);
  return start + others.map((rest) => rest.replace(/^\S+/, '')).join('');
}

/** Whether a frame may show it. The service's own pages are never embedded. */
export function isFrameEmbeddableUrl(url: string, site: PreviewSite): boolean {
  return isServicePreview(url, site) && URL.parse(url)?.origin !== URL.parse(site.apiBase)?.origin;
}

function isServicePreview(url: string, { apiBase, previewDomain }: PreviewSite): boolean {
  return isAllowedPreviewUrl(url, { apiBase, previewDomain });
}

function isAllowedPreviewUrl(url: string, policy: PreviewPolicy): boolean {
  const address = URL.parse(url);
  if (!address || hasCredentials(address)) return false;
  if (policy.testUrl && address.origin === URL.parse(policy.testUrl)?.origin) return true;
  if (isPreviewGatewayHost(address, policy)) return !isShareUrl(address, policy);

  const api = URL.parse(policy.apiBase);
  return address.protocol === api?.protocol && address.host === api.host;
}

function isAllowedExternalNavigation(url: string, site: PreviewSite): boolean {
  const address = URL.parse(url);
  return (
    address !== null &&
    isWeb(address) &&
    !address.hostname.endsWith('.') &&
    !hasCredentials(address) &&
    !isShareUrl(address, site) &&
    !isKelvaneHost(address, site)
  );
}

/** The name as it stands: with a dot at its end it is no host of the gateway. */
function isPreviewGatewayHost(address: URL, { previewDomain }: PreviewSite): boolean {
  const isReached = isLocalPreviewDomain(previewDomain)
    ? address.protocol === 'http:'
    : address.protocol === 'https:' && address.port === '';
  if (!isReached) return false;
  return GATEWAY_LABEL.test(previewLabel(address.hostname, previewDomain) ?? '');
}

/** Also behind a relay, and with dots at the end of the name, which reach the same host. */
function isShareUrl(address: URL, { previewDomain }: PreviewSite): boolean {
  const labels = previewLabel(bareHost(address), previewDomain)?.split('.') ?? [];
  return labels.some((label) => SHARE_LABEL.test(label));
}

/**
 * Whatever the scheme and port. On this machine the port alone tells the service from a development
 * server, under each of the machine's names.
 */
function isKelvaneHost(address: URL, { apiBase }: PreviewSite): boolean {
  const api = URL.parse(apiBase);
  if (api === null) return false;
  if (isLoopback(api)) return isLoopback(address) && address.port === api.port;
  return bareHost(address) === bareHost(api);
}

function isLoopback(address: URL): boolean {
  return /^(?:(?:.+\.)?localhost|127(?:\.\d+){3}|0\.0\.0\.0|\[::1?\])$/.test(bareHost(address));
}

/** What stands before the preview domain. */
function previewLabel(host: string, previewDomain: string): string | undefined {
  const isBelow = isPreviewBaseDomain(previewDomain) && host.endsWith(`.${previewDomain}`);
  return isBelow ? host.slice(0, -previewDomain.length - 1) : undefined;
}

function bareHost({ hostname }: URL): string {
  return hostname.replace(/\.+$/, '');
}

function isWeb({ protocol }: URL): boolean {
  return protocol === 'http:' || protocol === 'https:';
}

function hasCredentials({ username, password }: URL): boolean {
  return username !== '' || password !== '';
}
