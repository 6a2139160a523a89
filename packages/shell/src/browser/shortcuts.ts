import type { MenuItem, StandardItem } from '../menu.ts';
import type { Page } from '../page.ts';
import type { WatchOptions } from './page/watchPage.ts';

/** Where the browser does the same, it may as well do it itself. */
const BROWSER_KEYS: Partial<Record<StandardItem, readonly string[]>> = {
  toggleFullScreen: ['F11'],
  toggleDevTools: ['Ctrl+Shift+I', 'F12'],
  windowMenu: ['Cmd+M'],
};

const WINDOW_KEYS: Partial<Record<StandardItem, readonly string[]>> = {
  windowMenu: ['Ctrl+W', 'Cmd+W'],
};

const OWN_KEYS: Partial<Record<StandardItem, readonly string[]>> = {
  reload: ['Ctrl+R', 'Cmd+R', 'F5'],
  quit: ['Cmd+Q'],
  fileMenu: ['Ctrl+Q'],
};

/** What the keys do that the menu's standard items usually have. All other browser keys are dead. */
export function watchOptions(menu: readonly MenuItem[], kind: Page['kind']): WatchOptions {
  const roles = rolesIn(menu);
  const keys = (table: typeof OWN_KEYS) => roles.flatMap((role) => table[role] ?? []);
  return {
    shortcuts: keys(OWN_KEYS),
    browserShortcuts: keys(BROWSER_KEYS),
    windowShortcuts: kind === 'window' ? keys(WINDOW_KEYS) : [],
    // The browser's own menu offers to inspect the page.
    contextMenu: roles.includes('toggleDevTools'),
    isMac: process.platform === 'darwin',
  };
}

export function roleOfShortcut(shortcut: string): StandardItem | null {
  const entry = Object.entries(OWN_KEYS).find(([, keys]) => keys.includes(shortcut));
  return (entry?.[0] as StandardItem | undefined) ?? null;
}

function rolesIn(items: readonly MenuItem[]): StandardItem[] {
  return items.flatMap((item) => {
    if (item.type === 'menu') return rolesIn(item.items);
    return item.type === 'standard' ? [item.role] : [];
  });
}
