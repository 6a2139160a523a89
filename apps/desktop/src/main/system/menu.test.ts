import type { MenuItem } from '@qd/shell/menu.ts';
import { expect, it } from 'vitest';
import { menuTemplate } from './menu.ts';

/** The menus as text: "View(reload - toggleFullScreen)". */
function outline(items: readonly MenuItem[]): string {
  const texts = items.map((item) => {
    if (item.type === 'separator') return '-';
    if (item.type === 'menu') return `${item.label}(${outline(item.items)})`;
    return item.type === 'standard' ? item.role : item.label;
  });
  return texts.join(' ');
}

it.each([
  {
    build: { packaged: false, devTools: true, platform: 'linux' },
    menus: 'fileMenu editMenu 视图(reload toggleDevTools - toggleFullScreen) windowMenu',
  },
  {
    build: { packaged: true, devTools: true, platform: 'win32' },
    menus: 'fileMenu editMenu 视图(toggleDevTools - toggleFullScreen) windowMenu',
  },
  {
    build: { packaged: true, devTools: false, platform: 'darwin' },
    menus: 'App(about - hide hideOthers showAll - quit) editMenu 视图(toggleFullScreen) windowMenu',
  },
] as const)('offers $menus', ({ build, menus }) => {
  expect(outline(menuTemplate({ appName: 'App', ...build }))).toBe(menus);
});
