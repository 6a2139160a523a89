/*
 * Answers requests to show notifications, to read or ask for the permission, to open the system's
 * settings and to set the badge. Whether notifications are supported is a promise, and the
 * permission requests wait for it, so one made during startup is not denied too early. The
 * permission itself comes from notifyAuth, which is told what happens to notifications and judges
 * from that.
 */
import type { TextPair } from '@qd/core/text.ts';
import type { App } from '@qd/shell/app.ts';
import type { System } from '@qd/shell/system.ts';
import { tr } from '../i18n.ts';
import { createNotifier, type NotifierOptions } from '../system/notifier.ts';
import type { NotifyAuth } from '../system/notifyAuth.ts';
import type { HandlersOf } from './handlersOf.ts';

export interface NotifyHandlerOptions extends Pick<NotifierOptions, 'openSession' | 'openRoute'> {
  app: Pick<App, 'name' | 'setBadge'>;
  system: Pick<System, 'notifications' | 'openExternal'>;
  notifyAuth: Pick<NotifyAuth, 'get' | 'observe'>;
  platform?: NodeJS.Platform;
}

/**
 * A platform without an entry has no settings page to open, and the request for it fails with the
 * text below.
 */
const SYSTEM_NOTIFY_SETTINGS: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'x-apple.systempreferences:com.apple.Notifications-Settings.extension',
  win32: 'ms-settings:notifications',
};

const NO_SETTINGS: TextPair = {
  zh: '这个系统不支持直接打开通知设置',
  en: 'Notification settings cannot be opened on this system.',
};

export function notifyHandlers(options: NotifyHandlerOptions): HandlersOf<'notify' | 'menu'> {
  const { app, system, notifyAuth, platform = process.platform } = options;
  const { notifications } = system;
  return {
    'notify:show': createNotifier({ ...options, notifications }),
    'notify:getPermission': async () =>
      (await notifications.supported) ? notifyAuth.get() : 'denied',
    async 'notify:requestPermission'() {
      if (!(await notifications.supported)) return 'denied';
      // The first one that is made has the system ask the user. It is never shown.
      notifications.create({ title: app.name, silent: true });
      // Noted before the permission is read, so that the answer can take it into account.
      notifyAuth.observe('prompted');
      return notifyAuth.get();
    },
    async 'notify:openSettings'() {
      // On Linux, for example, this is undefined, and the page gets an error in the language of
      // the app.
      const settings = SYSTEM_NOTIFY_SETTINGS[platform];
      if (!settings) throw new Error(tr(NO_SETTINGS));
      await system.openExternal(settings);
    },
    'notify:setBadge': ({ count }) => app.setBadge(count),
    // The interface handles its shortcuts itself; earlier versions of it still send them.
    'menu:setAccelerators'() {},
  };
}
