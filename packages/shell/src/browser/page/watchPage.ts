import type { ReportQueue } from './reportQueue.ts';

/** What the runtime's own script in a page tells. */
export type PageReport =
  | { type: 'focus' | 'visible'; on: boolean }
  /** Size or state of the window may have changed. */
  | { type: 'resize' }
  | { type: 'paste' }
  | { type: 'title'; title: string }
  | { type: 'look'; look: PageLook }
  | { type: 'shortcut'; shortcut: string }
  /** Neither the page nor the runtime wants it, but a browser would. */
  | { type: 'key'; isInFrame: boolean; key: KeyPress };

export type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'repeat'
>;

/** As CSS writes it. */
export interface PageLook {
  background: string;
  colorScheme: string;
}

export interface WatchOptions {
  /** Reported, as in "Ctrl+Shift+I". */
  shortcuts: readonly string[];
  /** Left to the browser. */
  browserShortcuts: readonly string[];
  /** Left to it by the interface alone: from a site in it, they would close the window under all else. */
  windowShortcuts: readonly string[];
  contextMenu: boolean;
  /** The keyboard's Ctrl moves in texts there, and Command alone gives commands. */
  isMac: boolean;
}

/**
 * Runs in every document and frame, in a world that page scripts can't reach. Keeps the browser's own
 * shortcuts from acting, but for those that any page has, and tells of them; in a main frame, also of
 * focus, size and title. The runtime asks for the next reports by `nextReports`. Pages get this function's
 * source: it must stand alone.
 */
export function watchPage(options: WatchOptions, makeQueue: () => ReportQueue<PageReport>): void {
  const { report, next } = makeQueue();
  Object.assign(globalThis, { nextReports: next });

  function shortcutOf(event: KeyboardEvent): string {
    const keys = [event.ctrlKey && 'Ctrl', event.metaKey && 'Cmd', event.altKey && 'Alt'];
    const key = event.code.replace(/^(Key|Digit)/, '');
    return [...keys, event.shiftKey && 'Shift', key].filter(Boolean).join('+');
  }

  /** Whether a browser would do something of its own with it, editing and zooming aside. */
  function belongsToBrowser({ key, code, ctrlKey, metaKey, target }: KeyboardEvent): boolean {
    if (/^F\d+$/.test(key)) return true;
    const editing = ['KeyA', 'KeyC', 'KeyV', 'KeyX', 'KeyY', 'KeyZ'];
    if ((target as HTMLElement).isContentEditable) editing.push('KeyB', 'KeyI', 'KeyU');
    const zooming = ['+', '=', '-', '0'];
    return (
      (metaKey || (ctrlKey && !options.isMac)) &&
      (key.length === 1 || ['Tab', 'PageUp', 'PageDown'].includes(key)) &&
      !editing.includes(code) &&
      !zooming.includes(key)
    );
  }

  // The browser goes back and forth in the window's own document, which never leaves.
  const waysBack = options.isMac ? ['Cmd+BracketLeft'] : ['Alt+ArrowLeft'];
  const waysForward = options.isMac ? ['Cmd+BracketRight'] : ['Alt+ArrowRight'];
  function travel(event: Event, isBack: boolean): void {
    event.preventDefault();
    history.go(isBack ? -1 : 1);
  }

  function takeShortcut(event: KeyboardEvent): void {
    if (event.defaultPrevented || !event.isTrusted || event.isComposing) return;
    const shortcut = shortcutOf(event);
    if (options.browserShortcuts.includes(shortcut)) return;
    if (top === window && options.windowShortcuts.includes(shortcut)) return;
    if ([...waysBack, ...waysForward].includes(shortcut)) {
      return travel(event, waysBack.includes(shortcut));
    }
    const isWanted = options.shortcuts.includes(shortcut);
    if (!isWanted && !belongsToBrowser(event)) return;
    event.preventDefault();
    if (isWanted) return report({ type: 'shortcut', shortcut });
    const { key, code, ctrlKey, metaKey, altKey, shiftKey, repeat } = event;
    const press = { key, code, ctrlKey, metaKey, altKey, shiftKey, repeat };
    report({ type: 'key', isInFrame: top !== window, key: press });
  }
  // The page comes first, and what it has handled stays its own. It may listen here as well, so this
  // goes behind all its listeners at each press.
  const goLast = (): void => {
    removeEventListener('keydown', takeShortcut);
    addEventListener('keydown', takeShortcut);
  };
  addEventListener('keydown', goLast, { capture: true });
  addEventListener('mouseup', (event) => {
    const [back, forward] = [3, 4];
    if (event.defaultPrevented || !event.isTrusted) return;
    if (event.button === back || event.button === forward) travel(event, event.button === back);
  });
  if (!options.contextMenu) addEventListener('contextmenu', (event) => event.preventDefault());

  if (top !== window) return;
  addEventListener('focus', () => report({ type: 'focus', on: true }));
  addEventListener('blur', () => report({ type: 'focus', on: false }));
  addEventListener('resize', () => report({ type: 'resize' }));
  const tellPaste = ({ isTrusted }: Event): void => {
    if (isTrusted) report({ type: 'paste' });
  };
  addEventListener('paste', tellPaste, { capture: true });
  document.addEventListener('visibilitychange', () =>
    report({ type: 'visible', on: document.visibilityState === 'visible' }),
  );
  if (document.hasFocus()) report({ type: 'focus', on: true });

  let title = '';
  function reportTitle(): void {
    if (document.title === title) return;
    title = document.title;
    report({ type: 'title', title });
  }

  let look = '';
  function reportLook(): void {
    const styles = [document.body, document.documentElement].map((part) => getComputedStyle(part));
    const colours = styles.map(({ backgroundColor }) => backgroundColor);
    const next: PageLook = {
      background: colours.find((colour) => colour !== 'rgba(0, 0, 0, 0)') ?? 'white',
      colorScheme: styles[1]!.colorScheme,
    };
    if (JSON.stringify(next) === look) return;
    look = JSON.stringify(next);
    report({ type: 'look', look: next });
  }

  addEventListener('DOMContentLoaded', () => {
    const { head, documentElement } = document;
    if (!head) return;
    reportTitle();
    new MutationObserver(reportTitle).observe(head, {
      subtree: true,
      childList: true,
      characterData: true,
    });
    // Themes switch by the root's attributes, and with the system.
    new MutationObserver(reportLook).observe(documentElement, { attributes: true });
    matchMedia('(prefers-color-scheme: dark)').addEventListener('change', reportLook);
  });
  addEventListener('load', reportLook);
}
