import type { previewPointing, SitePage } from './previewPointing.ts';

/** What the embedding page asks for. */
type PageMessage =
  | { kind: 'navigate'; path: string }
  | { kind: 'annotate'; on: boolean }
  | { kind: 'annotate_track'; selector?: string }
  | { kind: 'annotate_focus'; selector: string }
  | { kind: 'annotate_marks'; marks: { n: number; selector: string }[] };

/**
 * Frames a site on its own origin, and tells the embedding page where it is and what became of it. The
 * site's page can do all that this one can, so whoever receives the messages trusts none of them. The
 * browser gets this function's source: it must stand alone.
 */
export function previewShell(
  port: number,
  statusMeta: string,
  createPointing: typeof previewPointing,
): void {
  const frame = document.querySelector('iframe')!;
  // The page's own policy admits no foreign embedder where the browser doesn't name it.
  const embedder = location.ancestorOrigins?.[0] ?? '*';

  /** The site's page in the frame, as long as it is within reach. */
  let page: SitePage | undefined;
  let lookTimer: number | undefined;
  let toldLocation = '';
  const pointing = createPointing({ page: () => page, pathOf, tell });

  function tell(kind: string, fields: object): void {
    parent.postMessage({ type: 'qd-preview', v: 1, kind, ...fields }, embedder);
  }

  // Where the site is.

  function go(path: string): void {
    const url = URL.parse(path, location.origin);
    if (url?.origin !== location.origin || !frame.contentWindow) return;
    const current = page?.document.URL.split('#')[0];
    frame.contentWindow.location.replace(url.href);
    toldLocation = '';
    // Within the page nothing loads, and the same place again isn't even an event.
    if (url.hash && url.href.split('#')[0] === current) tellLocation();
    else lookForPage();
  }

  /** A page counts as soon as its content is there; one picture may take for ever. */
  function lookForPage(): void {
    clearInterval(lookTimer);
    lookTimer = window.setInterval(() => {
      const found = frame.contentDocument;
      if (found && found !== page?.document && found.readyState !== 'loading') enter(found);
    }, 30);
  }

  function onLoad(): void {
    clearInterval(lookTimer);
    if (frame.contentDocument) enter(frame.contentDocument);
    else {
      page = undefined;
      tell('location', { cross_origin: true });
      pointing.place();
    }
  }

  function enter(found: Document): void {
    if (found === page?.document || found.URL === 'about:blank' || !found.defaultView) return;
    clearInterval(lookTimer);
    page = { window: found.defaultView, document: found };
    toldLocation = '';
    pointing.leave();

    const notice = found.querySelector<HTMLMetaElement>(`meta[name="${statusMeta}"]`);
    if (notice) {
      const policy = notice.dataset.policy || undefined;
      return tell('status', { status: notice.content, frame_policy: policy });
    }
    const [load] = page.window.performance.getEntriesByType('navigation');
    const httpStatus = (load as PerformanceNavigationTiming | undefined)?.responseStatus ?? 0;
    if (httpStatus >= 500) tell('status', { status: 'upstream_error', http_status: httpStatus });
    followLocation(page.window);
    followKeysAndLinks(page.window);
    pointing.follow(page.window);
    tellLocation();
    pointing.place();
  }

  function tellLocation(): void {
    if (!page) return;
    const { location: place, document: shown } = page.window;
    const message = {
      path: pathOf(place),
      title: shown.title,
      annotatable: /html/.test(shown.contentType),
    };
    const text = JSON.stringify(message);
    if (text === toldLocation) return;
    toldLocation = text;
    tell('location', message);
  }

  function pathOf({ pathname, search, hash }: Pick<URL, 'pathname' | 'search' | 'hash'>): string {
    return pathname.replace(/^\/+/, '/') + search + hash;
  }

  function followLocation(site: Window & typeof globalThis): void {
    for (const name of ['pushState', 'replaceState'] as const) {
      const change = site.history[name].bind(site.history);
      site.history[name] = (...args) => {
        change(...args);
        tellLocation();
      };
    }
    for (const type of ['popstate', 'hashchange']) site.addEventListener(type, tellLocation);
    site.addEventListener('pagehide', lookForPage);
    new site.MutationObserver(tellLocation).observe(site.document.head, {
      childList: true,
      characterData: true,
      subtree: true,
    });
  }

  // What the site would open elsewhere.

  /** The path of an address on this site, also under the name that the server gives itself. */
  function sitePathOf(url: URL): string | undefined {
    const isServer = /^(localhost|127\.0\.0\.1|\[::1\])$/.test(url.hostname);
    const isOwn = url.origin === location.origin || (isServer && Number(url.port || 80) === port);
    return isOwn ? pathOf(url) : undefined;
  }

  function openWindow(address: string): boolean {
    const url = URL.parse(address, page?.document.baseURI);
    if (!url || !/^https?:$/.test(url.protocol)) return false;
    const path = sitePathOf(url);
    tell('open_window', path === undefined ? { url: url.href } : { path });
    return true;
  }

  function followKeysAndLinks(site: Window & typeof globalThis): void {
    const open = site.open.bind(site);
    site.open = (url = '', target, features) => {
      const isNew = !target || target === '_blank';
      return isNew && url !== '' && openWindow(String(url)) ? null : open(url, target, features);
    };
    function followLink(event: MouseEvent): void {
      const link = (event.target as Element).closest?.<HTMLAnchorElement>('a[href], area[href]');
      if (!link || event.defaultPrevented || link.hasAttribute('download') || event.button > 1)
        return;
      const isNew = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
      if (isNew || link.target === '_blank') {
        if (openWindow(link.href)) event.preventDefault();
        return;
      }
      // These would leave the shell, or the gateway.
      const url = URL.parse(link.href);
      const path = url && /^https?:$/.test(url.protocol) ? sitePathOf(url) : undefined;
      const leaves = /^_(top|parent)$/.test(link.target) || url?.origin !== location.origin;
      if (path === undefined || !leaves) return;
      event.preventDefault();
      site.location.assign(path);
    }
    site.addEventListener('click', followLink);
    site.addEventListener('auxclick', followLink);
    site.addEventListener('keydown', tellEscape);
  }

  /** What the site does with the key itself comes first. */
  function tellEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
    tell('key', { key: 'Escape' });
  }

  function receive({ source, data }: MessageEvent): void {
    // The site's page can reach this window, too.
    if (source !== parent || data?.type !== 'qd-preview' || data.v !== 1) return;
    const request = data as PageMessage;
    switch (request.kind) {
      case 'navigate':
        return go(request.path);
      case 'annotate':
        return pointing.setPicking(request.on);
      case 'annotate_track':
        return pointing.track(request.selector);
      case 'annotate_focus':
        return pointing.focusOn(request.selector);
      case 'annotate_marks':
        return pointing.setMarks(request.marks);
    }
  }

  addEventListener('message', receive);
  addEventListener('keydown', tellEscape);
  frame.addEventListener('load', onLoad);
  // The site may take its time. That this page is there tells the embedder not to open it again.
  tell('status', { status: 'ok' });
  go(new URLSearchParams(location.search).get('path') ?? '/');
}
