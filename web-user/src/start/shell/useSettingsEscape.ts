import { useEffect } from 'react';
import { keyContext } from '#app/shortcuts/index.ts';
import { isComposing } from '#kit/text/composing.ts';

/** Leaves the settings by Escape, unless the key is of use to something else. */
export function useSettingsEscape(isInSettings: boolean, exit: () => void): void {
  useEffect(() => {
    if (!isInSettings) return undefined;
    function leave(event: KeyboardEvent): void {
      if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return;
      const { editable, menu, modal } = keyContext(event.target, false);
      if (editable || menu || modal !== 'none') return;
      event.preventDefault();
      exit();
    }
    window.addEventListener('keydown', leave);
    return () => window.removeEventListener('keydown', leave);
  }, [isInSettings, exit]);
}
