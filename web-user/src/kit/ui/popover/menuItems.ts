/** Sent by an item that was chosen. Its menu closes. */
export const SELECT_EVENT = 'qd:menu-select';

/** A row of tabs between the items is one stop, from which its own keys go on. */
const ITEMS =
  '[role=menuitem], [role=menuitemradio], [role=menuitemcheckbox], [role=tab][aria-selected=true]';

/** What the arrow keys visit: enabled, and of this menu rather than one inside it. */
export function menuItemsOf(container: HTMLElement | null): HTMLElement[] {
  const menu = container?.matches('[role=menu]')
    ? container
    : container?.querySelector(':scope > [role=menu]');
  const items = menu?.querySelectorAll<HTMLElement>(ITEMS) ?? [];
  return [...items].filter(
    (item) =>
      !item.matches(':disabled, [aria-disabled="true"]') && item.closest('[role=menu]') === menu,
  );
}

/** Where a menu begins that has one of its items chosen already. */
export function chosenOf(items: readonly HTMLElement[]): HTMLElement | undefined {
  return items.find((item) => item.matches('[role=menuitemradio][aria-checked=true]'));
}

/** Where a key leads from the item with the focus. */
export function itemByKey(key: string, items: readonly HTMLElement[]): HTMLElement | undefined {
  const current = items.findIndex((item) => item === document.activeElement);
  switch (key) {
    case 'ArrowDown':
      return items[(current + 1) % items.length];
    case 'ArrowUp':
      return items.at(current === -1 ? -1 : current - 1);
    case 'Home':
      return items[0];
    case 'End':
      return items.at(-1);
    default:
      return undefined;
  }
}
