import { createContext, useContext } from 'react';
import type { Services } from './services/services.ts';

/** What settings panes reach of the app and the page around them. */
export interface SettingsEnv {
  call: Services['call'];
  /** Opens an address outside the app. */
  openExternal: (url: string) => void;
  /** Leads to another pane of the settings. */
  navigate: (target: { pane: string; anchor?: string }) => void;
}

export const SettingsEnvProvider = createContext<SettingsEnv | undefined>(undefined);

export function useSettingsEnv(): SettingsEnv {
  const env = useContext(SettingsEnvProvider);
  if (!env) throw new Error('缺少 SettingsEnvProvider');
  return env;
}
