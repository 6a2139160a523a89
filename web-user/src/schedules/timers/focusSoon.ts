import { isFocusLost } from '#kit/ui/index.ts';

/** Once what comes next is drawn, and unless the user has gone on to something else. */
export function focusSoon(find: () => HTMLElement | null): void {
  setTimeout(() => {
    if (isFocusLost()) find()?.focus({ preventScroll: true });
  }, 0);
}
