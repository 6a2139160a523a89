import type { Platform, PlatformSlots } from '@qd/core/platform/platform.ts';
import { createStore } from '@qd/core/stores/store.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { Route, Routes } from 'react-router';
import type { AppServices } from '#app/appServices.ts';
import { createAppServices } from '#app/createAppServices.ts';
import { AppFrame } from '#app/frame/index.ts';
import type { Scheme } from '#app/preferences/index.ts';
import type { Services } from '#app/services/services.ts';
import {
  SettingsHostProvider,
  type SettingsHost,
  type SettingsPrefs,
} from '#app/settings-bridge/index.ts';
import type { ShellValue } from '#app/shell/index.ts';
import { registerShortcutsPane } from '#app/shortcuts/ShortcutsPane.tsx';
import { translate } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import type { PaletteId } from '#kit/ui/index.ts';
import { settingsFeature } from '#settings/page/index.ts';
import { SettingsPage } from '#settings/page/SettingsPage.tsx';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { fakeRealtime } from '#testing/fakeRealtime.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';

const texts = {
  window: { zh: '桌面应用', en: 'Desktop app' },
  browser: { zh: '浏览器', en: 'Browser' },
  host: { zh: '来自主机的面板', en: 'From the host' },
} satisfies Record<string, TextPair>;

/** The page around the panes, in a window of the desktop app and in a browser. */
export default function Settings() {
  const t = useT();
  return (
    <>
      <h2>{t(texts.window)}</h2>
      <Stage isClient />
      <h2>{t(texts.browser)}</h2>
      <Stage isClient={false} />
    </>
  );
}

function Stage({ isClient }: { isClient: boolean }) {
  const [app] = useState(() => createApp(isClient));
  const page = (
    <Routes>
      <Route path="settings/:tab?" element={<SettingsPage />} />
    </Routes>
  );
  return (
    <div style={{ gridColumn: '1 / -1', height: 'var(--h-drawing)', boxShadow: 'var(--sh-1)' }}>
      <SidebarStage app={app} path="/settings/appearance" shell={isClient ? inWindow : inBrowser}>
        <SettingsHostProvider value={useHost(app)}>
          {isClient ? (
            <AppFrame sidebar={null} sidebarHidden nav={[]} account={null}>
              {page}
            </AppFrame>
          ) : (
            <div style={{ display: 'flex', height: '100%' }}>{page}</div>
          )}
        </SettingsHostProvider>
      </SidebarStage>
    </div>
  );
}

/** What is chosen here leaves the gallery's own theme alone. */
function useHost({ platform }: AppServices): SettingsHost {
  const [family, chooseFamily] = useState<PaletteId>('midnight');
  const [scheme, chooseScheme] = useState<Scheme>('system');
  const prefs = { family, chooseFamily, scheme, chooseScheme } as Partial<SettingsPrefs>;
  return {
    me: { user: { user_id: 'u1' }, workspace: { workspace_id: 'w1', name: 'Tea shop' } },
    loginMethod: () => '',
    prefs: prefs as SettingsPrefs,
    hostPanes: platform.slots.settingsPanes,
  };
}

const nothing = () => undefined;
const realtime = fakeRealtime();
const waiting = { w1: [{ session_id: 's1', state: 'waiting' }] };
const shell = { openDrawer: nothing, exitSettings: nothing };
const sessions = createStore({
  lists: waiting,
  isLoaded: true,
}) as unknown as ShellValue['sessions'];
const inWindow: Partial<ShellValue> = { ...shell, sessions, settingsWeb: false };
const inBrowser: Partial<ShellValue> = { ...shell, sessions, settingsWeb: true };

function createApp(isClient: boolean): AppServices {
  const slots: PlatformSlots = {
    settingsPanes: () => [
      { id: 'host', label: translate(texts.host), group: 'workspace', render: nothing },
    ],
  };
  const platform: Platform = fakePlatform({ slots });
  platform.caps = { ...platform.caps, isClient, hasSystemTitlebar: isClient };
  const services = { call: async () => ({}), socket: () => realtime } as unknown as Services;
  const app = createAppServices(services, platform);
  settingsFeature.register?.(app);
  registerShortcutsPane(app.registries);
  return app;
}
