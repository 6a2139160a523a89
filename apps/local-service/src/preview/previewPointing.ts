/** The site's page in the frame. */
export interface SitePage {
  window: Window & typeof globalThis;
  document: Document;
}

export interface PointingOptions {
  /** Absent while the site's page is out of reach. */
  page: () => SitePage | undefined;
  pathOf: (place: Location) => string;
  tell: (kind: string, fields: object) => void;
}

/**
 * Lets the user point at elements of a framed site, and keeps an outline and numbered marks beside
 * them. The browser gets this function's source: it must stand alone.
 */
export function previewPointing({ page, pathOf, tell }: PointingOptions) {
  const outline = document.querySelector<HTMLElement>('.outline')!;
  /** How far a mark's centre stays from the edge. */
  const MARK_PX = 13;

  let isPicking = false;
  let hovered: Element | undefined;
  let trackedSelector: string | undefined;
  let toldRect = '';
  let marks: { button: HTMLButtonElement; selector: string }[] = [];
  let isPlacing = false;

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
    const { document: shown, window: site } = page() ?? {};
    if (!shown || !site) return;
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
      return page()?.document.querySelector(selector) ?? undefined;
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

  return {
    /** The site has another page now. */
    leave(): void {
      hovered = undefined;
      toldRect = '';
    },
    follow(site: SitePage['window']): void {
      followPointer(site);
      followLayout(site);
    },
    place,
    setPicking,
    track,
    focusOn,
    setMarks,
  };
}
