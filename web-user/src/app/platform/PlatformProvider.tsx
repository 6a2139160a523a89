import type { Platform } from '@qd/core/platform/platform.ts';
import { createContext, use, useMemo, useSyncExternalStore, type ReactNode } from 'react';
import { definePlatform } from './definePlatform.ts';
import { withLinkFilter } from '#kit/page/safeUrl.ts';

const PlatformContext = createContext<Platform | undefined>(undefined);

let defaultPlatform: Platform | undefined;

function pagePlatform(): Platform {
  defaultPlatform ??= definePlatform();
  return defaultPlatform;
}

/** The platform around the interface; outside any provider, that of an ordinary browser. */
export function usePlatform(): Platform {
  return use(PlatformContext) ?? pagePlatform();
}

export interface PlatformProviderProps {
  platform?: Platform;
  children: ReactNode;
}

/**
 * Hands out the platform with its capabilities of the moment. That is a new object after each change
 * of theirs, so whatever is kept for a platform belongs to the one given here.
 */
export function PlatformProvider({ platform: given, children }: PlatformProviderProps) {
  const platform = useMemo(() => given ?? definePlatform(), [given]);
  const caps = useSyncExternalStore(platform.onCapabilitiesChanged, () => platform.caps);
  const value = useMemo(
    () => ({ ...platform, caps, openExternal: withLinkFilter(platform.openExternal) }),
    [platform, caps],
  );
  return <PlatformContext value={value}>{children}</PlatformContext>;
}
