import { useMemo, type ReactNode } from 'react';
import { ToastProvider } from '#kit/ui/index.ts';
import { useAppServices } from '../AppServicesProvider.tsx';
import { siteAddress } from '../pageLinks.ts';
import { useCaps } from '../platformHooks.ts';
import { SettingsEnvProvider, type SettingsEnv } from '../settingsEnv.ts';
import { checkoutReturn } from './checkoutReturn.ts';
import { connectorOAuthBridge } from './connectorResults.ts';
import { createDeviceInventoryBridge } from './deviceInventory.ts';
import { localFolderLabelsLoader } from './localFolderLabels.ts';
import type { AppServices } from '../appServices.ts';
import { useSettingsHost, type SettingsHost } from './settingsHost.ts';
import { isKnownSettingsPane } from './settingsLinks.ts';

/** Gives parts of the settings all that they reach of the app, and a place for their toasts. */
export function SettingsBridge({ children }: { children: ReactNode }) {
  const app = useAppServices();
  const { me, loginMethod, go, signOut, accountUrl } = useSettingsHost();
  const { canRunLocal } = useCaps();
  // Panes may load again with a new environment, so it stays when a preference changes.
  const env = useMemo(
    () => createSettingsEnv(app, { me, loginMethod, go, signOut, accountUrl }, canRunLocal),
    [app, me, loginMethod, go, signOut, accountUrl, canRunLocal],
  );
  return (
    <SettingsEnvProvider value={env}>
      <ToastProvider>{children}</ToastProvider>
    </SettingsEnvProvider>
  );
}

/** What the platform lacks isn't in the environment. */
export function createSettingsEnv(
  app: Pick<AppServices, 'api' | 'platform' | 'bus' | 'registries' | 'account'>,
  host: SettingsHost,
  canRunLocal: boolean,
): SettingsEnv {
  const { api, platform, account } = app;
  const { checkout, connectorOAuth, helper, localRun, probeLatency, sync } = platform;
  const thisDeviceId = localRun?.thisDeviceId;
  return {
    call: api.call,
    me: host.me,
    openExternal: platform.openExternal,
    navigate: (target) => openTarget(app, host, target),
    go: host.go,
    plus: checkout && checkoutReturn(checkout),
    auth: { loginMethod: host.loginMethod, signOut: host.signOut },
    connectorOAuth: connectorOAuth && connectorOAuthBridge(connectorOAuth, api),
    localFolderLabels: localFolderLabelsLoader(sync),
    deviceInventory:
      helper && thisDeviceId && canRunLocal
        ? createDeviceInventoryBridge(helper, thisDeviceId)
        : undefined,
    probeLatency: probeLatency && ((url) => probeLatency(url).catch(() => null)),
    onModelSourcesChanged: () => account.invalidate(),
    onConnectorsChanged() {
      // Mostly nobody waits.
      app.bus.call('connectors.changed', {}).catch(() => {});
    },
  };
}

/** Opens a pane of the settings, the cloud server's page, or else a part of the account page. */
function openTarget(
  { bus, registries, platform }: Pick<AppServices, 'bus' | 'registries' | 'platform'>,
  { go, accountUrl }: SettingsHost,
  { pane, anchor }: Parameters<SettingsEnv['navigate']>[0],
): void {
  if (isKnownSettingsPane(registries.settingsPanes.list(), pane)) {
    bus.call('settings.open', { paneId: pane, ...(anchor && { anchor }) }).catch(() => {
      // An app without settings has nothing to open.
    });
  } else if (pane === 'vm' && go) {
    go('/computer');
  } else if (accountUrl) {
    const query = anchor ? `?anchor=${encodeURIComponent(anchor)}` : '';
    platform.openExternal(siteAddress(`${accountUrl}#/${pane}${query}`, platform.appInfo()));
  }
}
