export const FOCUS_GUARD_MS = 1200;

/**
 * Tells input that was meant for another program: whoever types there while this window comes to
 * the front goes on typing for a moment.
 */
export function createFocusGuard(now = () => performance.now(), guardMs = FOCUS_GUARD_MS) {
  let focusedMs = -Infinity;
  return {
    /** The window has gained the focus. */
    focused: () => {
      focusedMs = now();
    },
    stray: () => now() - focusedMs < guardMs,
  };
}
