/** Sent by an item that was chosen. Its menu closes. */
export const SELECT_EVENT = 'qd:menu-select';

const ITEMS = '[role=menuitem], [role=menuitemradio], [role=menuitemcheckbox]';

/** The items that the arrow keys visit: enabled, and of this menu rather than one inside it. */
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
