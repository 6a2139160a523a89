import { usePlatform } from '#app/platform/PlatformProvider.tsx';

/** The version that runs, as the user reads it. */
export function useVersionLabel(): string {
  const { version, versionLabel } = usePlatform().appInfo();
  return versionLabel || version;
}
