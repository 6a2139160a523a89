/** What the embedding page asks for. */
type Request =
  | { kind: 'navigate'; path: string }
  | { kind: 'annotate'; on: boolean }
  | { kind: 'annotate_track'; selector?: string }
  | { kind: 'annotate_focus'; selector: string }
  | { kind: 'annotate_marks'; marks: { n: number; selector: string }[] };

/**
 * Frames a site on its own origin, tells the embedding page where it is and what became of it, and
 * lets the user point at elements. The site's page can do all that this one can, so whoever receives
 * the messages trusts none of them. The browser gets this function's source: it must stand alone.
 */
export function previewShell(port: number, statusMeta: string): void {
  const frame = document.querySelector('iframe')!;
  const outline = document.querySelector<HTMLElement>('.outline')!;
  // The page's own policy admits no foreign embedder where the browser doesn't name it.
  const embedder = location.ancestorOrigins?.[0] ?? '*';

  /** How far a mark's centre stays from the edge. */
  const MARK_PX = 13;

  /** The site's page in the frame, as long as it is within reach. */
  let page: { window: Window & typeof globalThis; document: Document } | undefined;
  let lookTimer: number | undefined;
  let toldLocation = '';
  let isPicking = false;
  let hovered: Element | undefined;
  let trackedSelector: string | undefined;
  let toldRect = '';
  let marks: { button: HTMLButtonElement; selector: string }[] = [];
  let isPlacing = false;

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
      place();
    }
  }

  function enter(found: Document): void {
    if (found === page?.document || found.URL === 'about:blank' || !found.defaultView) return;
    clearInterval(lookTimer);
    page = { window: found.defaultView, document: found };
    hovered = undefined;
    toldLocation = '';
    toldRect = '';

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
    followPointer(page.window);
    followLayout(page.window);
    tellLocation();
    place();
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

  // Pointing at elements.

  function followPointer(site: Window & typeof globalThis): void {
    function intercept(event: Event): void {
      if (!isPicking) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (event.type === 'pointerup' && (event as PointerEvent).button === 0) {
        pick(event.target as Element);
      }
    }
    const buttons = ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click', 'dblclick'];
    for (const type of [...buttons, 'auxclick', 'contextmenu']) {
      site.addEventListener(type, intercept, { capture: true });
    }
    site.addEventListener('pointermove', ({ target }) => hover(target as Element), true);
    site.document.documentElement.addEventListener('pointerleave', () => hover(undefined));
  }

  function hover(element: Element | undefined): void {
    if (!isPicking || hovered === element) return;
    hovered = element;
    place();
  }

  function pick(element: Element): void {
    if (!page) return;
    const { document: shown, window: site } = page;
    const rect = rectOf(element);
    const { scrollWidth, scrollHeight } = shown.documentElement;
    const percent = (length: number, whole: number) => (length / Math.max(whole, 1)) * 100;
    tell('annotate_pick', {
      selector: selectorOf(element),
      rect,
      path: pathOf(site.location),
      label: labelOf(element),
      snippet: snippetOf(element),
      pos: {
        x: percent(rect.x + site.scrollX, scrollWidth),
        y: percent(rect.y + site.scrollY, scrollHeight),
        w: percent(rect.w, scrollWidth),
        h: percent(rect.h, scrollHeight),
      },
    });
  }

  function rectOf(element: Element) {
    const { x, y, width, height } = element.getBoundingClientRect();
    return { x, y, w: width, h: height };
  }

  /** From the next element with an id of its own, each step by its place among its like. */
  function selectorOf(element: Element): string {
    const steps: string[] = [];
    for (let step: Element | null = element; step; step = step.parentElement) {
      const id = step.id && `#${CSS.escape(step.id)}`;
      if (id && find(id) === step) {
        steps.unshift(id);
        break;
      }
      const { localName, parentElement } = step;
      const like = Array.from(parentElement?.children ?? []).filter(
        (child) => child.localName === localName,
      );
      const place = like.length > 1 ? `:nth-of-type(${like.indexOf(step) + 1})` : '';
      steps.unshift(CSS.escape(localName) + place);
    }
    return steps.join('>');
  }

  function labelOf({ localName, id, classList }: Element): string {
    if (id) return `${localName}#${id}`;
    return classList[0] ? `${localName}.${classList[0]}` : localName;
  }

  function snippetOf(element: Element): string {
    const named = element.getAttribute('aria-label') ?? element.getAttribute('alt');
    const text = (element as HTMLElement).innerText || named || element.getAttribute('placeholder');
    return (text ?? '').replace(/\s+/g, ' ').trim().slice(0, 200);
  }

  /** The selector may come from a page that has changed, or from anybody. */
  function find(selector: string): Element | undefined {
    try {
      return page?.document.querySelector(selector) ?? undefined;
    } catch {
      return undefined;
    }
  }

  function setPicking(isOn: boolean): void {
    isPicking = isOn;
    if (!isOn) {
      hovered = undefined;
      trackedSelector = undefined;
    }
    place();
  }

  function track(selector: string | undefined): void {
    trackedSelector = selector;
    toldRect = '';
    place();
  }

  function focusOn(selector: string): void {
    const element = find(selector);
    element?.scrollIntoView({ block: 'center', inline: 'nearest', behavior: 'instant' });
    tell('annotate_rect', { selector, rect: element && rectOf(element) });
    // The note's editor opens beside it, and has to stay there.
    if (element) track(selector);
  }

  function setMarks(wanted: { n: number; selector: string }[]): void {
    for (const { button } of marks) button.remove();
    marks = wanted.map(({ n, selector }) => {
      const button = document.createElement('button');
      button.textContent = String(n);
      button.addEventListener('click', () => tell('annotate_mark', { n }));
      document.body.append(button);
      return { button, selector };
    });
    place();
  }

  // Keeping the outline and the marks where their elements are.

  function followLayout(site: Window & typeof globalThis): void {
    for (const type of ['scroll', 'resize', 'load', 'transitionend', 'animationend']) {
      site.addEventListener(type, place, { capture: true, passive: true });
    }
    new site.MutationObserver(place).observe(site.document, {
      attributes: true,
      childList: true,
      characterData: true,
      subtree: true,
    });
  }

  /** Once a frame, and only while something is to be shown. */
  function place(): void {
    const isIdle = !isPicking && trackedSelector === undefined && marks.length === 0;
    if (isPlacing || (isIdle && outline.hidden)) return;
    isPlacing = true;
    requestAnimationFrame(() => {
      isPlacing = false;
      placeOutline();
      for (const { button, selector } of marks) {
        const element = find(selector);
        const { x = 0, y = 0, w = 0, h = 0 } = element ? rectOf(element) : {};
        button.hidden = w === 0 && h === 0;
        // At the element's corner, but whole: many reach to the edge of the page.
        const left = Math.min(x + w, innerWidth - MARK_PX);
        const top = Math.max(y, Math.min(MARK_PX, y + h));
        button.style.translate = `${left}px ${top}px`;
      }
    });
  }

  function placeOutline(): void {
    const tracked = trackedSelector === undefined ? undefined : find(trackedSelector);
    const shown = tracked ?? (hovered?.isConnected ? hovered : undefined);
    outline.hidden = !shown;
    if (shown) {
      const { x, y, w, h } = rectOf(shown);
      Object.assign(outline.style, {
        translate: `${x}px ${y}px`,
        width: `${w}px`,
        height: `${h}px`,
      });
    }
    if (trackedSelector === undefined) return;
    const message = { selector: trackedSelector, rect: tracked && rectOf(tracked) };
    const text = JSON.stringify(message);
    if (text === toldRect) return;
    toldRect = text;
    tell('annotate_rect', message);
  }

  function receive({ source, data }: MessageEvent): void {
    // The site's page can reach this window, too.
    if (source !== parent || data?.type !== 'qd-preview' || data.v !== 1) return;
    const request = data as Request;
    switch (request.kind) {
      case 'navigate':
        return go(request.path);
      case 'annotate':
        return setPicking(request.on);
      case 'annotate_track':
        return track(request.selector);
      case 'annotate_focus':
        return focusOn(request.selector);
      case 'annotate_marks':
        return setMarks(request.marks);
    }
  }

  addEventListener('message', receive);
  addEventListener('keydown', tellEscape);
  frame.addEventListener('load', onLoad);
  // The site may take its time. That this page is there tells the embedder not to open it again.
  tell('status', { status: 'ok' });
  go(new URLSearchParams(location.search).get('path') ?? '/');
}
