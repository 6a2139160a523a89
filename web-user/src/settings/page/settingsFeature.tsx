import { joinUndos } from '@qd/core/undos.ts';
import { Navigate, Route } from 'react-router';
import type { Feature } from '#app/feature.ts';
import { latePage } from '#app/late-parts/index.ts';
import { settingsUrl } from '#app/settings-bridge/index.ts';
import { handleNewSources, NewSourceHost } from '../new-source/index.ts';
import { registerSettingsPanes } from './settingsPanes.tsx';

const SettingsRoute = latePage(async () => (await import('./SettingsRoute.tsx')).SettingsRoute);

export const settingsFeature: Feature = {
  name: 'settings',
  register(app) {
    return joinUndos([
      registerSettingsPanes(app.registries),
      app.bus.handle('settings.open', (target) => app.navigation.goTo(settingsUrl(target))),
      handleNewSources(app),
    ]);
  },
  ShellProvider: NewSourceHost,
  routes: () => [
    // One page for the list and every pane, so that both keep their place on a phone.
    <Route key="settings" path="settings/:tab?" element={<SettingsRoute />} />,
    // Links to the notifications have had this address.
    <Route
      key="notifications"
      path="notifications"
      element={<Navigate to="/settings/inbox" replace />}
    />,
  ],
};
