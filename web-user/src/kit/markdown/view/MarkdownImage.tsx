/*
 * Turns the written address of an image into one the page may load, and draws the image, a waiting
 * name or a link. The address passes through one value with three states: undefined while a local
 * file is looked for, null when nothing can be shown, else the address to load. A load that fails
 * later takes the same way out as null.
 */
import { useEffect, useMemo, useState } from 'react';
import { commonWords } from '../../text/commonWords.ts';
import { useT } from '../../text/useT.ts';
import { classNames } from '../../ui/index.ts';
import { decodeEntities } from '../engine/entities.ts';
import type { MarkdownEnv } from '../env.ts';
import { markdownTexts } from '../markdownTexts.ts';
import { imageSource, isResolvedImageUrl } from '../safety/imageSource.ts';
import { MarkdownLink } from './MarkdownLink.tsx';
import { pressProps } from './pressProps.ts';

export interface MarkdownImageProps {
  /** As it is written in the text. */
  href: string;
  alt: string;
  title?: string;
  env: MarkdownEnv;
  /** A click then belongs to the link around. */
  inLink: boolean;
}

/** An image in a text. One that can't be shown is a link to where it should be. */
export function MarkdownImage({ href, alt, title, env, inLink }: MarkdownImageProps) {
  const t = useT();
  // The address and not a flag, so that a new address gets a try of its own after an old one
  // failed.
  const [failedUrl, setFailedUrl] = useState('');
  const source = useMemo(() => imageSource(decodeEntities(href)), [href]);
  const resolved = useResolvedImage(
    source?.kind === 'local' ? source.path : undefined,
    env.resolveImage,
  );
  const url = source?.kind === 'remote' ? source.url : resolved;
  const name = alt || t(commonWords.image);

  if (url === undefined) return <span className="md-img-wait">{name}</span>;
  if (url === null || url === failedUrl) {
    if (inLink) return name;
    return (
      <MarkdownLink href={href} env={env}>
        {name}
      </MarkdownLink>
    );
  }

  const { openImage } = env;
  // Without an opener, or within a link, the image gets no role, focus or handlers, and clicks
  // pass to what is around.
  const zoom = openImage && !inLink ? pressProps(() => openImage(url, alt)) : undefined;
  return (
    <img
      className={classNames('md-img', zoom && 'md-img-zoom')}
      alt={alt}
      title={title}
      loading="lazy"
      decoding="async"
      referrerPolicy="no-referrer"
      src={url}
      onError={() => setFailedUrl(url)}
      aria-label={zoom && t(markdownTexts.enlarge, { image: name })}
      {...zoom}
    />
  );
}

/** The address of a local image; null when there is none, undefined while it's being looked for. */
function useResolvedImage(
  path: string | undefined,
  resolve: MarkdownEnv['resolveImage'],
): string | null | undefined {
  // Kept between renders, as a fresh promise each time would put the image back to waiting. The
  // resolver must stay the same function for this to work.
  const answer = useMemo(() => {
    if (path === undefined || !resolve) return null;
    try {
      return resolve(path);
    } catch {
      return null;
    }
  }, [path, resolve]);
  // The address is stored with the answer it came from. When the path changes, the old address no
  // longer matches and is not shown, even before the effect has run.
  const [settled, setSettled] = useState<{ answer: typeof answer; url: string | null }>();

  useEffect(() => {
    if (!(answer instanceof Promise)) return undefined;
    let isWanted = true;
    const settle = (url: string | null) => {
      if (isWanted) setSettled({ answer, url });
    };
    // A rejected promise counts as no image, just as a resolver that throws.
    answer.then(settle, () => settle(null));
    return () => {
      isWanted = false;
    };
  }, [answer]);

  if (answer instanceof Promise && settled?.answer !== answer) return undefined;
  const url = answer instanceof Promise ? settled?.url : answer;
  return url && isResolvedImageUrl(url) ? url : null;
}
