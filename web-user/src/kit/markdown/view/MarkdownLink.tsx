/*
 * Decides whether a written address may be a link, and how that link looks. The address is decoded
 * and checked first; one that fails leaves only the words. A web address with known words may then
 * get a presentation, which sets both the attributes of the link and its content.
 */
import type { ReactNode } from 'react';
import { safeUrl } from '../../page/safeUrl.ts';
import { LogoShape, PRODUCT_LOGOS } from '../../ui/index.ts';
import { decodeEntities } from '../engine/entities.ts';
import type { MarkdownEnv } from '../env.ts';
import { linkPresentation, type LinkPresentation } from '../links/linkPresentation.ts';
import { canOpenLink, linkEvents } from './linkEvents.ts';

export interface MarkdownLinkProps {
  /** As it is written in the text. */
  href: string;
  env: MarkdownEnv;
  /** The link's words. Without them it never becomes a chip. */
  text?: string;
  children: ReactNode;
}

/** A link, or just its words where it may lead nowhere. */
export function MarkdownLink({ href, env, text = '', children }: MarkdownLinkProps) {
  // Decoded before the check, so that what is checked is exactly what ends up in href.
  const url = safeUrl(decodeEntities(href));
  // An opener narrows the choice: docs/b.md is a link without one, but only words where the opener
  // can't have it.
  if (!url || (env.openLink && !canOpenLink(env, url))) return <span>{children}</span>;

  const isWebLink = /^https?:/i.test(url);
  const presentation =
    env.linkRefs && isWebLink && text
      ? linkPresentation(url, decodeEntities(text), env.linkRefs)
      : null;
  return (
    <a
      href={url}
      target="_blank"
      rel="noopener noreferrer"
      {...looksOf(presentation)}
      {...linkEvents(env)}
    >
      {presentation ? <ShortLink presentation={presentation} words={children} /> : children}
    </a>
  );
}

function looksOf(presentation: LinkPresentation | null) {
  switch (presentation?.type) {
    case 'chip':
      return {
        className: `lr lr-${presentation.ref.site}`,
        'data-tip': presentation.ref.full,
        'data-tip-sub': presentation.tipSub,
      };
    case 'web':
      return { className: 'lr lr-web', 'data-tip': presentation.tip };
    case undefined:
      return {};
  }
}

interface ShortLinkProps {
  presentation: LinkPresentation;
  /** The author's own. */
  words: ReactNode;
}

function ShortLink({ presentation, words }: ShortLinkProps) {
  // A web presentation replaces the words with its label; a chip may keep them.
  if (presentation.type === 'web') return presentation.label;
  const { ref, keepText } = presentation;
  // Not every site needs to have a logo; the chip then starts with its words.
  const logo = PRODUCT_LOGOS[ref.site];
  return (
    <>
      {logo && <LogoShape logo={logo} size={13} className="lr-i" />}
      <span>{keepText ? words : ref.label}</span>
      {ref.sub && <span className="lr-sub">{ref.sub}</span>}
    </>
  );
}
