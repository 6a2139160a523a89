import { useMemo } from 'react';
import { usePreferences } from '#app/preferences/index.ts';
import type { SettingsPrefs } from '#app/settings-bridge/index.ts';

export function useSettingsPrefs(): SettingsPrefs {
  const value = usePreferences();
  return useMemo(() => {
    const { preferences, chooseTheme, ...rest } = value;
    const { permission, ...notify } = preferences;
    return { ...rest, permission, notify, chooseScheme: chooseTheme };
  }, [value]);
}
