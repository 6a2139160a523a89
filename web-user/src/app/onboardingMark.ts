import type { PlatformStorage } from '@qd/core/platform/storage.ts';

// Whether a user has been through the first steps on this computer. Whoever asks them something else
// waits for it.

const doneKey = (userId: string) => `onboarding.done.${userId}`;

/** A mark that can't be read counts as missing. */
export async function isOnboardingDone(storage: PlatformStorage, userId: string): Promise<boolean> {
  const mark = await storage.get('prefs', doneKey(userId)).catch(() => undefined);
  return mark === true;
}

export async function markOnboardingDone(storage: PlatformStorage, userId: string): Promise<void> {
  // Without it, the first steps show once more.
  await storage.set('prefs', doneKey(userId), true).catch(() => undefined);
}
