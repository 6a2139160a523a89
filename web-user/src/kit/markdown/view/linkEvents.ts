import type { MouseEvent } from 'react';
import type { MarkdownEnv } from '../env.ts';
import { isOpenableUrl } from '../safety/openableUrl.ts';

type LinkFinder = (event: MouseEvent<HTMLElement>) => HTMLElement | null;

/**
 * Hands clicks on links to the screen around the text, when it takes them. Serves one link, or an
 * element with links in it.
 */
export function linkEvents(env: MarkdownEnv, linkOf: LinkFinder = (event) => event.currentTarget) {
  const { openLink, linkMenu } = env;
  if (!openLink) return {};

  return {
    onClick(event: MouseEvent<HTMLElement>) {
      const link = linkOf(event);
      if (!link) return;
      event.preventDefault();
      const url = openableUrlOf(env, link);
      if (url) openLink(url, { external: event.metaKey || event.ctrlKey });
    },
    onContextMenu(event: MouseEvent<HTMLElement>) {
      const link = linkOf(event);
      const url = link && openableUrlOf(env, link);
      if (!url || !linkMenu) return;
      event.preventDefault();
      linkMenu(url, { x: event.clientX, y: event.clientY, target: link });
    },
  };
}

/** Whether the screen's opener may have the address. */
export function canOpenLink({ isAppLink }: MarkdownEnv, url: string): boolean {
  return isOpenableUrl(url) || isAppLink?.(url) === true;
}

function openableUrlOf(env: MarkdownEnv, link: HTMLElement): string | undefined {
  const url = link.getAttribute('href');
  return url && canOpenLink(env, url) ? url : undefined;
}
