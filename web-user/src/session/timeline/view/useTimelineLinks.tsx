import { useCallback, useState, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useCaps } from '#app/platformHooks.ts';
import type { MarkdownEnv } from '#kit/markdown/index.ts';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { safeUrl } from '#kit/page/safeUrl.ts';
import { LinkMenu, type LinkMenuPlace } from './LinkMenu.tsx';

/** Takes over a link that it knows. True means that it did. */
export type LinkHandler = (url: string, external: boolean) => boolean;

export interface TimelineLinksOptions {
  sessionId: string;
  /** Whether the preview beside the transcript can show a page. */
  embedLink?: (url: string) => boolean;
  /** Asked first where links open in the app. */
  previewLink?: LinkHandler;
  /** Asked first where they don't, and before any link leaves the app. */
  localLink?: LinkHandler;
}

export interface TimelineLinks extends Pick<MarkdownEnv, 'openLink' | 'linkMenu'> {
  menu: ReactNode;
}

/** Where the links in an agent's words lead: to the preview in the desktop app, else to the browser. */
export function useTimelineLinks({
  sessionId,
  embedLink,
  previewLink,
  localLink,
}: TimelineLinksOptions): TimelineLinks {
  const { bus } = useAppServices();
  const { openExternal, previewHost } = usePlatform();
  const { inAppLinks } = useCaps();
  const [menuPlace, setMenuPlace] = useState<LinkMenuPlace>();
  const closeMenu = useCallback(() => setMenuPlace(undefined), []);

  const canPreview = useCallback(
    (url: string) => {
      const canEmbed = embedLink ?? ((page) => previewHost.embeddable?.(page) === true);
      return (
        inAppLinks === true && /^https?:/i.test(url) && canEmbed(url) && bus.has('drawer.open')
      );
    },
    [inAppLinks, embedLink, previewHost, bus],
  );
  const openOutside = useCallback(
    (url: string) => {
      if (!localLink?.(url, true)) openExternal(url);
    },
    [localLink, openExternal],
  );
  const openPreview = useCallback(
    (url: string, newTab = false) => {
      if (!canPreview(url)) {
        openExternal(url);
        return;
      }
      const tab = { type: 'preview', sessionId, url, ...(newTab && { newTab }) };
      bus.call('drawer.open', tab).catch(() => openExternal(url));
    },
    [canPreview, openExternal, bus, sessionId],
  );

  const openLink = useCallback<NonNullable<MarkdownEnv['openLink']>>(
    (address, { external }) => {
      const url = safeUrl(address);
      const handler = inAppLinks ? previewLink : localLink;
      if (!url || handler?.(url, external)) return;
      if (external && inAppLinks) openOutside(url);
      else openPreview(url);
    },
    [inAppLinks, previewLink, localLink, openOutside, openPreview],
  );
  const linkMenu = useCallback<NonNullable<MarkdownEnv['linkMenu']>>((address, place) => {
    const url = safeUrl(address);
    if (url) setMenuPlace({ ...place, url });
  }, []);

  return {
    openLink,
    linkMenu: inAppLinks ? linkMenu : undefined,
    menu: menuPlace && (
      <LinkMenu
        place={menuPlace}
        canPreview={canPreview(menuPlace.url)}
        onPreview={() => openPreview(menuPlace.url, true)}
        onOpenOutside={() => openOutside(menuPlace.url)}
        onClose={closeMenu}
      />
    ),
  };
}
