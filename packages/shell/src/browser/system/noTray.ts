import type { Tray } from '../../system.ts';

/** What a system without its own implementation says, so that the host does without. */
export function noTray(): Tray {
  return { active: false, setMenu: () => {}, remove: () => {} };
}
