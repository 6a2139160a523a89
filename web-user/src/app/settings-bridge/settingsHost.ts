import type { SignOutOptions } from '../useSignOut.tsx';
import type { User, Workspace } from '@qd/contracts/workspace.ts';
import type { PlatformSlots } from '@qd/core/platform/platform.ts';
import { createContext, use } from 'react';
import type { Preferences, PreferencesValue } from '../preferences/index.ts';

/** What the page around them tells the parts of the settings. Other pages show some of them too. */
export interface SettingsHost {
  me: { user: User; workspace: Workspace };
  /** How the user signs in, in words. */
  loginMethod: () => string;
  /** Opens a path of the interface. */
  go?: (path: string) => void;
  signOut?: (options?: SignOutOptions) => Promise<void>;
  /** The account page, which the service has beside the interface. */
  accountUrl?: string;
  reloadWorkspace?: () => Promise<void>;

  // The settings page alone has what follows.
  prefs?: SettingsPrefs;
  hostPanes?: PlatformSlots['settingsPanes'];
  hostSections?: PlatformSlots['settingsSections'];
}

/** The user's preferences, as the settings show them. */
export interface SettingsPrefs extends Pick<
  PreferencesValue,
  'family' | 'chooseFamily' | 'scheme' | 'storageFailed' | 'syncError'
> {
  permission: Preferences['permission'];
  notify: Omit<Preferences, 'permission'>;
  update: (changes: Partial<Preferences>) => void;
  chooseScheme: PreferencesValue['chooseTheme'];
}

const SettingsHostContext = createContext<SettingsHost | null>(null);

export const SettingsHostProvider = SettingsHostContext.Provider;

export function useSettingsHost(): SettingsHost {
  const host = use(SettingsHostContext);
  if (!host) throw new Error('useSettingsHost 必须在 <SettingsHostProvider> 里使用');
  return host;
}

export function useSettingsHostPrefs(): SettingsPrefs {
  const { prefs } = useSettingsHost();
  if (!prefs) throw new Error('SettingsHost.prefs 未提供：通用、外观面板需要它');
  return prefs;
}
