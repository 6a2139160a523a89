import type { WorkspaceSettings } from '@qd/contracts/workspace.ts';
import {
  pageLocalStorage,
  readLocalStorage,
  writeLocalStorage,
} from '#app/platform/storage/localStorage.ts';

/** Whether the workspace asks for it. It does unless somebody has turned it off. */
export function vmAdminEnabled(settings: WorkspaceSettings | undefined): boolean {
  return settings?.vm_admin_enabled !== false;
}

const keyOf = (userId: string) => `qd.vmAdminConfirmed.${userId}`;

/** The user knows the risks. */
export function vmAdminConfirmed(userId: string): boolean {
  return readLocalStorage(pageLocalStorage(), keyOf(userId)) === '1';
}

export function markVmAdminConfirmed(userId: string): void {
  writeLocalStorage(pageLocalStorage(), keyOf(userId), '1');
}
