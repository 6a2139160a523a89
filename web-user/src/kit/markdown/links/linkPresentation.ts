import { lookUp } from '@qd/core/lookUp.ts';
import type { Language } from '@qd/core/text.ts';
import { middleEllipsis } from '../../text/width.ts';
import { gistRef, githubRef } from './github.ts';
import type { LinkRef, SiteAddress } from './linkRef.ts';
import { redditPostRef, redditRef, xRef, youtubeRef, youtubeVideoRef } from './socialSites.ts';

// Links to well-known sites become small chips and bare addresses lose what nobody reads. Whoever
// wants the whole address finds it in the tooltip.

export interface LinkOptions {
  lang?: Language;
  /** The project's repository as owner and name: what belongs to it goes by its number alone. */
  repo?: string;
}

export type LinkPresentation =
  | { type: 'chip'; ref: LinkRef; keepText: boolean; tipSub: string }
  | { type: 'web'; label: string; tip: string };

const WEB_LABEL_WIDTH = 40;
const SCHEME = /^https?:\/\//i;

const SITES: Readonly<Record<string, (address: SiteAddress) => LinkRef>> = {
  'github.com': githubRef,
  'gist.github.com': gistRef,
  'reddit.com': redditRef,
  'redd.it': redditPostRef,
  'x.com': xRef,
  'twitter.com': xRef,
  'youtube.com': youtubeRef,
  'youtu.be': youtubeVideoRef,
  'music.youtube.com': youtubeVideoRef,
};

/** How a web link with a text is shown; null for an ordinary link. */
export function linkPresentation(
  address: string,
  text: string,
  options: LinkOptions = {},
): LinkPresentation | null {
  const words = text.trim();
  const isBare = words === '' || words === address || /^(?:https?:\/\/|www\.)/i.test(words);
  const withoutScheme = address.replace(SCHEME, '');

  const ref = linkRefOf(address, options);
  if (ref) return { type: 'chip', ref, keepText: ref.soft && !isBare, tipSub: withoutScheme };

  const url = isBare && URL.parse(address);
  if (!url) return null;
  const path = decode(url.pathname).replace(/\/$/, '');
  const label = middleEllipsis(url.host.replace(/^www\./, '') + path, WEB_LABEL_WIDTH);
  return { type: 'web', label, tip: withoutScheme };
}

/** What an address on one of the well-known sites leads to; null for all other addresses. */
export function linkRefOf(
  address: string,
  { lang = 'zh', repo = '' }: LinkOptions = {},
): LinkRef | null {
  const url = URL.parse(address);
  if (!url || !/^https?:$/.test(url.protocol)) return null;
  const refOf = lookUp(SITES, url.host.replace(/^(?:www|m|mobile|old|new)\./, ''));
  const segments = url.pathname.split('/').filter(Boolean).map(decode);
  return refOf?.({ segments, hash: url.hash, lang, repo }) ?? null;
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
