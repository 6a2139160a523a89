/*
 * Puts the app's icon into the system's tray while it is enabled and takes it out again. The
 * variable `tray` holds the current icon and decides whether enabling has anything to do. Except
 * on macOS, the icon carries a menu that is rebuilt whenever the language changes, until the icon
 * is removed.
 */
import type { TextPair } from '@qd/core/text.ts';
import type { MenuItem } from '@qd/shell/menu.ts';
import type { System, Tray } from '@qd/shell/system.ts';
import { onMainLangChange, tr } from '../i18n.ts';
import type { Log } from '../log/fileLog.ts';

export interface TrayOptions {
  system: Pick<System, 'createTray'>;
  icon: string;
  appName: string;
  showWindow: () => void;
  quit: () => void;
  log: Log;
  platform?: NodeJS.Platform;
}

export interface AppTray {
  setEnabled: (on: boolean) => void;
  /** Whether the user can reach the app through it. */
  active: () => boolean;
}

const texts = {
  open: { zh: '打开 {name}', en: 'Open {name}' },
  quit: { zh: '退出', en: 'Quit' },
} satisfies Record<string, TextPair>;

/** The app's icon in the menu bar or notification area, by which a hidden window comes back. */
export function createTray(options: TrayOptions): AppTray {
  const { system, icon, appName, showWindow, quit, log, platform = process.platform } = options;
  const isMac = platform === 'darwin';
  let tray: Tray | null = null;
  let stopFollowingLanguage = () => {};

  function menu(): MenuItem[] {
    return [
      { type: 'item', label: tr(texts.open, { name: appName }), click: showWindow },
      { type: 'separator' },
      { type: 'item', label: tr(texts.quit), click: quit },
    ];
  }

  function add(): void {
    const place = { icon, template: isMac, tooltip: appName, onClick: showWindow };
    try {
      tray = system.createTray(isMac ? place : { ...place, menu: menu() });
    } catch {
      // `tray` stays null here, so the app runs on without an icon and the next `setEnabled(true)`
      // tries again.
      log(`[tray] 菜单栏图标读不出来：${icon}`);
      return;
    }
    // Labels are fixed text once a menu is built, so a new language needs a whole new menu.
    if (!isMac) stopFollowingLanguage = onMainLangChange(() => tray?.setMenu(menu()));
  }

  function remove(): void {
    stopFollowingLanguage();
    tray?.remove();
    tray = null;
  }

  return {
    setEnabled(on) {
      if (!on) remove();
      else if (!tray) add();
    },
    // Asks the tray itself, since having made one doesn't prove that it is usable.
    active: () => tray?.active ?? false,
  };
}
