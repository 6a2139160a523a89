import type { Notifications, Tray } from '../../system.ts';

/** What a system without its own implementation says, so that the host does without. */
export const noNotifications: Notifications = {
  supported: Promise.resolve(false),
  create: () => ({
    on: () => () => {},
    show: () => {},
    close: () => {},
  }),
};

export function noTray(): Tray {
  return { active: false, setMenu: () => {}, remove: () => {} };
}
