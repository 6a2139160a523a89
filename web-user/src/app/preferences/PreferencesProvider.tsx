import type { ApiClient } from '@qd/core/api/client.ts';
import type { TextPair } from '@qd/core/text.ts';
import { createContext, use, useEffect, useMemo, useState, type ReactNode } from 'react';
import { useOptionalAppServices } from '../AppServicesProvider.tsx';
import { useStore } from '../useStore.ts';
import { useT } from '#kit/text/useT.ts';
import type { PaletteId } from '#kit/ui/index.ts';
import { modeToScheme, schemeToMode, type Scheme } from './appearance.ts';
import { createPreferencesStore, type Preferences } from './preferences.ts';
import { useAppearance } from './useAppearance.ts';

const permissionSyncFailed: TextPair = {
  zh: '默认权限已保存在本机，暂时没能同步到其他设备',
  en: 'Default permission saved on this computer, but it couldn’t sync to your other devices yet',
};

export interface PreferencesValue {
  userId: string;
  preferences: Preferences;
  update: (changes: Partial<Preferences>) => void;
  scheme: Scheme;
  chooseTheme: (scheme: Scheme) => void;
  family: PaletteId;
  chooseFamily: (family: PaletteId) => void;
  /** The last change is gone with the page. */
  storageFailed: boolean;
  /** Why the user's other devices don't have the last change. */
  syncError: string | null;
}

const PreferencesContext = createContext<PreferencesValue | null>(null);

export function usePreferences(): PreferencesValue {
  const value = use(PreferencesContext);
  if (!value) throw new Error('缺少偏好设置上下文');
  return value;
}

export interface PreferencesProviderProps {
  /** Another user needs a provider of their own. */
  userId: string;
  /** The app's own by default. Without any, the permission stays on this computer. */
  call?: ApiClient['call'];
  children: ReactNode;
}

export function PreferencesProvider({ userId, call, children }: PreferencesProviderProps) {
  const t = useT();
  const app = useOptionalAppServices();
  const [store] = useState(() => createPreferencesStore(userId, call ?? app?.api.call));
  useEffect(() => void store.sync(), [store]);
  useEffect(() => store.followOthers(), [store]);

  const { preferences, storageFailed, syncFailed } = useStore(store);
  const { appearance, change, storageFailed: isLookLost } = useAppearance();
  const value = useMemo<PreferencesValue>(
    () => ({
      userId,
      preferences,
      update: store.update,
      scheme: modeToScheme(appearance.mode),
      chooseTheme: (scheme) => change({ mode: schemeToMode(scheme) }),
      family: appearance.family,
      chooseFamily: (family) => change({ family }),
      storageFailed: storageFailed || isLookLost,
      syncError: syncFailed ? t(permissionSyncFailed) : null,
    }),
    [userId, store, preferences, appearance, change, storageFailed, isLookLost, syncFailed, t],
  );
  return <PreferencesContext value={value}>{children}</PreferencesContext>;
}
