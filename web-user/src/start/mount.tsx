import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { setWebToken } from '#app/platform/auth/webAuthStore.ts';
import { bindWebSessionClient } from '#app/platform/definePlatform.ts';
import { setPreviewLinkHost } from '#panel/preview-links/index.ts';
import { createServices } from '#app/services/createServices.ts';
import { AppRoot } from './AppRoot.tsx';
import { initLanguage } from './initLanguage.ts';
import { preparePage } from './preparePage.ts';
import { startApp } from './startApp.ts';

export interface MountOptions {
  platform: Platform;
  /** The service's API as the page reaches it; its own origin when absent. */
  apiBase?: string;
  wsUrl?: string;
  clientVersion?: string;
}

export interface MountHandle {
  /** Removes the interface and ends all that it began. */
  unmount: () => void;
  setToken: (token: KelvaneToken | null) => void;
  openSettings: (tab?: string) => void;
}

/** Brings the interface to life in an element of the page. May be done again after `unmount`. */
export function mount(element: Element, { platform, ...service }: MountOptions): MountHandle {
  preparePage();
  void initLanguage(platform);

  const { auth, deviceId, power } = platform;
  const services = createServices({ ...service, auth, deviceId, power });
  bindWebSessionClient(platform, services.auth);
  setPreviewLinkHost(services.server);
  const { app, stop } = startApp({ services, platform });

  // The error boundaries write their own entries.
  const root = createRoot(element, { onCaughtError: () => {} });
  root.render(
    <StrictMode>
      <AppRoot services={services} platform={platform} app={app} />
    </StrictMode>,
  );

  return {
    unmount() {
      root.unmount();
      stop();
      services.dispose();
    },
    setToken: setWebToken,
    openSettings: (tab = 'general') => app.navigation.goTo(`/settings/${encodeURIComponent(tab)}`),
  };
}
