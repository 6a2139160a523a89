import { safeUrl } from '#kit/page/safeUrl.ts';

export interface SiteWindowOptions {
  /** Takes the address where no window could be opened for it. */
  openExternal: (url: string) => void;
  /** The desktop app hands the address to the system browser, which needs no window. */
  isClient: boolean;
}

/**
 * Opens an address that the service is still being asked for. The window opens at once: later, the
 * browser would take it for one that nobody asked for.
 */
export async function openSiteInWindow(
  address: Promise<string>,
  { openExternal, isClient }: SiteWindowOptions,
): Promise<void> {
  const page = isClient ? null : window.open('about:blank', '_blank');
  if (page) page.opener = null;
  try {
    const url = safeUrl(await address);
    if (!page) openExternal(url);
    else if (url) page.location.replace(url);
    else page.close();
  } catch (error) {
    page?.close();
    throw error;
  }
}
