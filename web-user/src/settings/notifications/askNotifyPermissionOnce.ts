import type { Platform } from '@qd/core/platform/platform.ts';
import type { Scheduler } from '@qd/core/runtime.ts';
import { isOnboardingDone } from '#app/onboardingMark.ts';

export interface AskPermissionOptions {
  platform: Pick<Platform, 'caps' | 'storage' | 'notify'>;
  scheduler: Pick<Scheduler, 'setTimeout'>;
  userId: string;
  /** Whether the user is still there. */
  isAlive: () => boolean;
}

/** Of this installation, whoever signs in to it. */
const ASKED_KEY = 'notify.firstRunAsked';
const POLL_MS = 2000;

/**
 * Has the system of the desktop app ask for permission, once and after the user's first steps, so that
 * nobody is asked before they know what for.
 */
export async function askNotifyPermissionOnce(options: AskPermissionOptions): Promise<void> {
  const { platform, scheduler, userId, isAlive } = options;
  const { caps, storage, notify } = platform;
  if (!caps.isClient || !caps.canSystemNotify) return;
  // Rather never than again at each start.
  if (await storage.get('prefs', ASKED_KEY).catch(() => true)) return;

  while (isAlive() && !(await isOnboardingDone(storage, userId))) {
    await new Promise<void>((resolve) => void scheduler.setTimeout(resolve, POLL_MS));
  }
  if (!isAlive()) return;

  // At worst the system is asked again, and it remembers its user’s answer.
  await storage.set('prefs', ASKED_KEY, true).catch(() => undefined);
  try {
    if ((await notify.permission()) === 'default') await notify.requestPermission();
  } catch {
    // The settings offer it again.
  }
}
