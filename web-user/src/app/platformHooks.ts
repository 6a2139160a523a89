import type { AppInfo } from '@qd/core/ipc/records.ts';
import type { PlatformCaps } from '@qd/core/platform/platform.ts';
import { useEffect, useSyncExternalStore } from 'react';
import { usePlatform } from './platform/PlatformProvider.tsx';
import { consoleHostOf } from './services/siteHosts.ts';
import { useAppServices, useOptionalAppServices } from './AppServicesProvider.tsx';
import { useAsyncData } from './useAsyncData.ts';

/** What the system calls its file manager, and the place of its small icons. */
export type PlatformTerms = NonNullable<AppInfo['terms']>;

const DEFAULT_TERMS: PlatformTerms = { fileManager: 'finder', trayArea: 'menuBar' };

export function useCaps(): PlatformCaps {
  return usePlatform().caps;
}

export function usePlatformTerms(): PlatformTerms {
  return useOptionalAppServices()?.platform.appInfo().terms ?? DEFAULT_TERMS;
}

/** The host of the site that answers API calls, by which links to it are adjusted. */
export function useApiHost(): string {
  const { site } = usePlatform().appInfo();
  return consoleHostOf(site?.apiBase ?? '');
}

/** This computer's id at the service. Null until it is registered, and in a browser. */
export function useRegisteredDevice(): string | null {
  const { registeredDevice } = useAppServices().platform;
  return useSyncExternalStore(
    registeredDevice?.onChange ?? neverChanges,
    registeredDevice?.current ?? none,
  );
}

/** The registered id or, while there is none, the one that the local execution program knows. */
export function useThisDeviceId(): string | null {
  const registered = useRegisteredDevice();
  const known = useProgramDeviceId(registered === null);
  return registered ?? known;
}

/** The id by which the local execution program works for whoever is signed in now. */
export function useProgramDeviceId(isAsked = true): string | null {
  const { localRun, helper } = useAppServices().platform;
  const { data, reload } = useAsyncData(async () => {
    // A program that doesn't answer has no id to tell.
    return isAsked ? localRun?.thisDeviceId?.().catch(() => null) : null;
  }, [isAsked, localRun]);

  useEffect(
    () =>
      helper?.onEvent(({ type }) => {
        if (type === 'devices.changed') void reload();
      }),
    [helper, reload],
  );
  return data ?? null;
}

const neverChanges = () => () => {};
const none = () => null;
