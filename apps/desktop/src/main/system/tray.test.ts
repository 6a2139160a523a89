/*
 * Drives the tray through the fake shell, with the platform passed in so that both the macOS and
 * the menu variant run on any computer. It checks the labels in both languages, switching on and
 * off, and an icon that makes the system throw.
 */
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { afterEach, expect, it, vi } from 'vitest';
import { setMainLang } from '../i18n.ts';
import { createTray } from './tray.ts';

// The language is shared by the whole module, so a test that switches it would change the labels
// in the next.
afterEach(() => setMainLang('zh'));

function setUp(platform: NodeJS.Platform) {
  const { system } = createFakeShell();
  const showWindow = vi.fn();
  const log = vi.fn();
  const tray = createTray({
    system,
    icon: '/app/tray.png',
    appName: 'Tolvenar Cloud',
    showWindow,
    quit: () => {},
    log,
    platform,
  });
  return { system, tray, showWindow, log };
}

it('follows the host’s language while it is on', async () => {
  const { system, tray } = setUp('linux');
  const labels = () => system.tray!.menu.map((item) => 'label' in item && item.label);
  tray.setEnabled(true);
  tray.setEnabled(true);
  // The `false` in the middle is the separator, which has no label.
  expect(labels()).toEqual(['打开 Tolvenar Cloud', false, '退出']);
  setMainLang('en');
  expect(labels()).toEqual(['Open Tolvenar Cloud', false, 'Quit']);

  await Promise.resolve();
  expect(tray.active()).toBe(true);
  tray.setEnabled(false);
  expect(tray.active()).toBe(false);
  expect(system.tray).toBeNull();
});

it('has no menu on macOS: a click shows the window', () => {
  const { system, tray, showWindow } = setUp('darwin');
  tray.setEnabled(true);
  // With no menu there is nothing to translate: the change of language must leave the menu empty.
  setMainLang('en');
  expect(system.tray).toMatchObject({ template: true, menu: [] });
  system.tray!.onClick();
  expect(showWindow).toHaveBeenCalledOnce();
});

it('goes without an icon that can’t be read', () => {
  const { system, tray, log } = setUp('linux');
  vi.spyOn(system, 'createTray').mockImplementation(() => {
    throw new Error('no image');
  });
  tray.setEnabled(true);
  expect(tray.active()).toBe(false);
  expect(log.mock.calls).toEqual([['[tray] 菜单栏图标读不出来：/app/tray.png']]);
});
