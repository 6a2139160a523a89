import { PAGE_MARKS } from './pageMarks.ts';

// Shortcuts reach the open menus and some controls of the page as the pointer does: by a click.

/** Holds the help and the command menu, which never count as a part of the page. */
const OVERLAY = '.kb-ov';
const MENUS = '[role="menu"], [role="listbox"], .menu-layer';
const ITEMS = '[role="menuitem"], [role="option"], [role="menuitemradio"]';

/** Controls that a shortcut opens carry `data-kb-open` with one of these names. */
export type OpenerName = 'model' | 'effort' | 'perm' | 'attach' | 'project' | 'where';

export function isVisibleElement(element: Element): boolean {
  return (
    element.checkVisibility({ visibilityProperty: true }) && !element.closest('[hidden], [inert]')
  );
}

/** The visible elements of the page, in their order, that match. */
export function visibleInPage(selector: string): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(selector)].filter(
    (element) => !element.closest(OVERLAY) && isVisibleElement(element),
  );
}

export function hasOpenMenu(): boolean {
  return visibleInPage(MENUS).length > 0;
}

/** Chooses an item of the topmost menu, counted from 1. Without so many items nothing happens. */
export function clickMenuItem(position: number): void {
  const items = visibleInPage(MENUS).at(-1)?.querySelectorAll<HTMLElement>(ITEMS) ?? [];
  const enabled = [...items].filter((item) => isEnabled(item) && isVisibleElement(item));
  enabled[position - 1]?.click();
}

/** The control of the pane in which the user works, else of any. */
export function findOpener(name: OpenerName): HTMLElement | undefined {
  const openers = visibleInPage(`[data-kb-open="${name}"]`).filter(isEnabled);
  const pane =
    document.activeElement?.closest(`[${PAGE_MARKS.pane}], .page`) ??
    document.querySelector(`[${PAGE_MARKS.pane}][${PAGE_MARKS.activePane}]`);
  return openers.find((opener) => pane?.contains(opener)) ?? openers.at(-1);
}

/** Opens the menu of this control for somebody whose hands are on the keyboard. */
export function openByKey(opener: HTMLElement | undefined): void {
  const hadFocus = document.activeElement;
  opener?.click();
  // The click draws the menu. Some take the focus by themselves.
  setTimeout(() => {
    const menu = document.getElementById(opener?.getAttribute('aria-controls') ?? '');
    if (document.activeElement !== hadFocus) return;
    [...(menu?.querySelectorAll<HTMLElement>(ITEMS) ?? [])]
      .find(isVisibleElement)
      ?.focus({ preventScroll: true });
  }, 0);
}

function isEnabled(element: Element): boolean {
  return !element.matches(':disabled, [aria-disabled="true"]');
}
