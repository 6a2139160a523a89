import { createContext, useContext } from 'react';
import type { Services } from './services/services.ts';
import type { CheckoutReturn } from './settings-bridge/checkoutReturn.ts';
import type { ConnectorResults } from './settings-bridge/connectorResults.ts';
import type { DeviceInventory } from './settings-bridge/deviceInventory.ts';
import type { LocalFolderLabels } from './settings-bridge/localFolderLabels.ts';
import type { SettingsHost } from './settings-bridge/settingsHost.ts';

/**
 * What settings panes reach of the app and the page around them. An optional member is missing where
 * the platform can't do it.
 */
export interface SettingsEnv extends Pick<SettingsHost, 'me' | 'go'> {
  call: Services['call'];
  auth: Pick<SettingsHost, 'loginMethod' | 'signOut'>;
  /** Opens an address outside the app. */
  openExternal: (url: string) => void;
  /** Leads to another pane, to the cloud server (`vm`), or to a part of the account page. */
  navigate: (target: { pane: string; anchor?: string }) => void;
  /** The user's model sources have changed, and with them what every picker offers. */
  onModelSourcesChanged: () => void;
  /** An account elsewhere has been connected, for which something else may wait. */
  onConnectorsChanged: () => void;

  // A browser alone
  plus?: CheckoutReturn;

  // The desktop app alone
  connectorOAuth?: ConnectorResults;
  localFolderLabels?: () => Promise<LocalFolderLabels>;
  deviceInventory?: DeviceInventory;
  /** Milliseconds to a region's probe address; null when it can't be measured. */
  probeLatency?: (url: string) => Promise<number | null>;
}

export const SettingsEnvProvider = createContext<SettingsEnv | undefined>(undefined);

export function useSettingsEnv(): SettingsEnv {
  const env = useContext(SettingsEnvProvider);
  if (!env) throw new Error('缺少 SettingsEnvProvider');
  return env;
}
