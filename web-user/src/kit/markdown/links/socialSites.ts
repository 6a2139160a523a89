/*
 * Turns an address on Reddit, X or YouTube into the fields of its chip, using nothing but the
 * decoded parts of the path and the language. The parts are read by position, and where a needed
 * one is missing, a plainer kind such as the site or the user is the answer. Every result goes
 * through `linkRef`, which repeats the label as `full` and sets `soft` to false unless told
 * otherwise.
 */
import type { TextPair } from '@qd/core/text.ts';
import { truncateEnd } from '../../text/width.ts';
import { linkRef, type LinkRef, type SiteAddress } from './linkRef.ts';

const texts = {
  post: { zh: '帖子', en: 'post' },
  redditPost: { zh: 'Reddit 帖子', en: 'Reddit post' },
  youtubeVideo: { zh: 'YouTube 视频', en: 'YouTube video' },
} satisfies Record<string, TextPair>;

/** First parts of a path that are pages of X, never a user. */
const X_PAGES = new Set(
  [
    'home explore search i settings notifications messages compose hashtag intent share tos',
    'privacy',
  ].flatMap((names) => names.split(' ')),
);

/**
 * `/r/rust/comments/1ab/my_first_post` gives the label `r/rust`, the sub `My first post` and the
 * full text `r/rust · My first post`. Without the last part, the word for a post takes the title's
 * place.
 */
export function redditRef({ segments, lang }: SiteAddress): LinkRef {
  const site = 'reddit';
  const [area, name, section, id, slug = ''] = segments;
  if (name !== undefined && area === 'r') {
    const label = `r/${name}`;
    if (section !== 'comments' || id === undefined) return linkRef({ site, kind: 'sub', label });

    const title = titleOf(slug);
    const sub = title ? truncateEnd(title, 26) : texts.post[lang];
    const full = title ? `${label} · ${title}` : `${label} ${texts.post[lang]}`;
    return linkRef({ site, kind: 'post', label, full, sub });
  }
  if (name !== undefined && (area === 'u' || area === 'user')) {
    return linkRef({ site, kind: 'user', label: `u/${name}` });
  }
  return linkRef({ site, kind: 'site', label: 'Reddit' });
}

export function redditPostRef({ lang }: SiteAddress): LinkRef {
  const label = texts.redditPost[lang];
  return linkRef({ site: 'reddit', kind: 'post', label, full: 'Reddit' });
}

export function xRef({ segments: [name, section, id], lang }: SiteAddress): LinkRef {
  const site = 'x';
  // The set holds lower-case names, so `/Home` has to be lowered to be found in it.
  if (name === undefined || X_PAGES.has(name.toLowerCase())) {
    return linkRef({ site, kind: 'site', label: 'X', soft: true });
  }
  if (section !== 'status' || id === undefined) {
    return linkRef({ site, kind: 'user', label: `@${name}` });
  }
  const label = { zh: `@${name} 的帖子`, en: `Post by @${name}` }[lang];
  return linkRef({ site, kind: 'post', label });
}

export function youtubeRef({ segments: [first], lang }: SiteAddress): LinkRef {
  return first?.startsWith('@')
    ? linkRef({ site: 'youtube', kind: 'channel', label: first })
    : youtubeVideoRef({ lang });
}

export function youtubeVideoRef({ lang }: Pick<SiteAddress, 'lang'>): LinkRef {
  const label = texts.youtubeVideo[lang];
  return linkRef({ site: 'youtube', kind: 'video', label, full: 'YouTube', soft: true });
}

/** The words of a title as they stand in an address. */
function titleOf(slug: string): string {
  // A run of separators becomes one space, so `my--first_post` reads `My first post`. An empty
  // slug stays empty, which the caller takes for no title.
  const words = slug.replace(/[_-]+/g, ' ').trim();
  return words.charAt(0).toUpperCase() + words.slice(1);
}
