import { useCallback, useEffect, useLayoutEffect, useState } from 'react';
import {
  APPEARANCE_KEY,
  applyAppearance,
  parseAppearance,
  readAppearance,
  writeAppearance,
  type Appearance,
} from './appearance.ts';

/** The look of the page: applied at once, kept, and the same in every window of the app. */
export function useAppearance() {
  const [appearance, setAppearance] = useState(readAppearance);
  const [storageFailed, setStorageFailed] = useState(false);
  const { family, mode } = appearance;

  useLayoutEffect(() => applyAppearance({ version: 2, family, mode }), [family, mode]);

  useEffect(() => {
    function adopt({ key, newValue }: StorageEvent): void {
      const changed = key === APPEARANCE_KEY && parseAppearance(newValue);
      if (changed) setAppearance(changed);
    }
    window.addEventListener('storage', adopt);
    return () => window.removeEventListener('storage', adopt);
  }, []);

  const change = useCallback(
    (changes: Partial<Appearance>) => {
      const changed: Appearance = { ...appearance, ...changes };
      setAppearance(changed);
      setStorageFailed(!writeAppearance(changed));
    },
    [appearance],
  );

  return { appearance, change, storageFailed };
}
