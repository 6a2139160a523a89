import type { NativeWindow } from './window/nativeWindow.ts';
import { sourceOfCall } from './page/source.ts';
import { waitForUnlock } from './page/systemAccess.ts';

/**
 * Tells whenever the user unlocks the computer, as long as there is a window that can ask. Call the
 * result with each new window.
 */
export function createLockWatch(
  anyWindow: () => NativeWindow | undefined,
  onUnlock: () => void,
): () => Promise<void> {
  let isWatching = false;

  return async () => {
    if (isWatching) return;
    isWatching = true;
    try {
      for (let window = anyWindow(); window; window = anyWindow()) {
        await window.evaluate(sourceOfCall(waitForUnlock));
        onUnlock();
      }
    } catch {
      // The window has gone, or the browser knows nothing of locks. The next window tries anew.
    }
    isWatching = false;
  };
}
