import type { ComponentProps } from 'react';
import { usePlatform } from './PlatformProvider.tsx';
import { safeUrl } from '#kit/page/safeUrl.ts';

export type ExternalLinkProps = Omit<ComponentProps<'a'>, 'target' | 'rel' | 'onClick'>;

/** A link out of the interface, which itself stays where it is. An unsafe address leads nowhere. */
export function ExternalLink({ href, ...rest }: ExternalLinkProps) {
  const { openExternal } = usePlatform();
  const url = safeUrl(href);

  return (
    <a
      {...rest}
      href={url || undefined}
      target="_blank"
      rel="noreferrer noopener"
      onClick={(event) => {
        event.preventDefault();
        openExternal(url);
      }}
    />
  );
}
