import { cutText } from '@qd/core/text.ts';
import { pageHost, siteHostAliases } from '#app/services/siteHosts.ts';
import { translate } from '#kit/text/language.ts';
import { withoutEnd } from '../document/withoutEnd.ts';
import { previewTexts } from '../preview/model/previewTexts.ts';

// An agent that serves a web app writes links to its preview: a route of this interface that names
// the project and, in the query, the port and the path.

export interface PreviewLinkTarget {
  projectId: string;
  port: number;
  /** Begins with one slash. */
  path: string;
  title?: string;
}

/** Finds the route, with its query, in running text. */
export const PREVIEW_LINK_PATTERN =
  /(?<![\w./:#-])\/p\/[\w-]+\/preview\/?(?:\?[\w\-.~!$&'()*+,;=:@%/?]*)?/g;
const ROUTE = /^\/p\/([\w-]+)\/preview\/?$/;
const WEB_ADDRESS = /https?:\/\/[^\s<>"'`）]+/gi;
const MAX_TITLE_LENGTH = 80;
const MAX_FOUND = 3;

let serverHost = '';

/** Absolute links may name this host besides that of the page. */
export function setPreviewLinkHost(host = ''): void {
  serverHost = host;
}

/** What a route, or an address of this site with it, leads to. Nothing for any other text. */
export function parsePreviewLink(text: string): PreviewLinkTarget | undefined {
  const route = routeOf(text.trim());
  const [path = '', ...query] = route?.split('?') ?? [];
  const projectId = ROUTE.exec(path)?.[1];
  return projectId === undefined ? undefined : previewLinkTarget(projectId, query.join('?'));
}

export const isPreviewLink = (text: string): boolean => parsePreviewLink(text) !== undefined;

/** What the route's own parts lead to. */
function previewLinkTarget(projectId: string, query: string): PreviewLinkTarget | undefined {
  const values = new URLSearchParams(query);
  const port = parsePort(values.get('port') ?? '');
  const path = values.get('path') || '/';
  if (port === undefined || !/^\/(?!\/)/.test(path)) return undefined;

  const title = cutText(
    (values.get('title') ?? '').replace(/\p{Cc}/gu, '').trim(),
    MAX_TITLE_LENGTH,
  );
  return { projectId, port, path, ...(title && { title }) };
}

/** A port between 1 and 65535 in decimal digits. */
export function parsePort(text: string): number | undefined {
  const port = /^\d{1,5}$/.test(text) ? Number(text) : 0;
  return port >= 1 && port <= 65_535 ? port : undefined;
}

/**
 * The sites that a text links to, each once whatever the page. Reads the whole text: not for one that
 * is still being written.
 */
export function findPreviewLinks(text: string): PreviewLinkTarget[] {
  const found = new Map<string, PreviewLinkTarget>();
  for (const [link] of [...text.matchAll(WEB_ADDRESS), ...text.matchAll(PREVIEW_LINK_PATTERN)]) {
    const target = parsePreviewLink(withoutEnd(link, ".,;:!?'*)]>，。；：！？）"));
    const site = target && `${target.projectId}:${target.port}`;
    if (!site || (found.size === MAX_FOUND && !found.has(site))) continue;
    // A later link may still bring the title.
    found.set(site, { ...target, ...found.get(site) });
  }
  return [...found.values()];
}

export function previewLinkLabel({ port, path }: PreviewLinkTarget): string {
  const label = translate(previewTexts.port, { port });
  return path === '/' ? label : `${label} ${path}`;
}

/** Path and query of a link into this interface. */
function routeOf(text: string): string | undefined {
  if (/^\/(?!\/)/.test(text)) return text;
  if (!/^https?:\/\//i.test(text) || !URL.canParse(text)) return undefined;

  const { host, pathname, search, hash } = new URL(text);
  const ownHosts = [pageHost(), serverHost].flatMap((own) => (own ? siteHostAliases(own) : []));
  if (!ownHosts.includes(host)) return undefined;
  return !ROUTE.test(pathname) && hash.startsWith('#/') ? hash.slice(1) : pathname + search;
}
