import type { ReportQueue } from './reportQueue.ts';

/** What the host finds in the page. */
export interface FolderFields {
  /** Names of the fields that want a folder. */
  nextWishes: ReportQueue<string>['next'];
  /** A point of what is in view around the one that was pressed last. */
  place: () => { x: number; y: number };
  /** Opens the browser's own dialog for it. */
  pickByBrowser: () => void;
}

/**
 * Keeps the browser's dialog for folders from opening: it would ask whether the user trusts this site, as
 * it does for any. Pages get this function's source: it must stand alone.
 */
export function watchFolderFields(makeQueue: () => ReportQueue<string>): void {
  const { report, next } = makeQueue();
  let wishing: HTMLInputElement | null = null;
  let isForBrowser = false;

  const fields: FolderFields = {
    nextWishes: next,
    place() {
      let box: Element | null = wishing;
      while (box?.parentElement && box.getClientRects().length === 0) box = box.parentElement;
      const { x, y, width, height } = box!.getBoundingClientRect();
      return { x: x + width / 2, y: y + height / 2 };
    },
    pickByBrowser() {
      isForBrowser = true;
      wishing?.click();
      isForBrowser = false;
    },
  };
  Object.assign(globalThis, { folderFields: fields });

  addEventListener('click', (event) => {
    const { target: field, defaultPrevented } = event;
    if (!(field instanceof HTMLInputElement) || field.type !== 'file') return;
    if (!field.webkitdirectory || isForBrowser || defaultPrevented) return;
    // Nor would the browser open one for a script alone.
    if (!navigator.userActivation.isActive) return;
    event.preventDefault();
    wishing = field;
    report(field.ariaLabel ?? '');
  });
}
