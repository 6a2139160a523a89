import type { AppInfo } from '@qd/core/ipc/records.ts';
import type { App } from '@qd/shell/app.ts';

export function appPlatformOf(platform: string): 'darwin' | 'win32' | 'linux' {
  return platform === 'darwin' || platform === 'win32' ? platform : 'linux';
}

/** What the system's users call its file manager and the place of the tray icon. */
export function systemTermsOf(platform: string): NonNullable<AppInfo['terms']> {
  return platform === 'darwin'
    ? { fileManager: 'finder', trayArea: 'menuBar' }
    : { fileManager: 'explorer', trayArea: 'notificationArea' };
}

/** Marks a Windows build without the local execution program, which can't do everything yet. */
export function versionLabelOf(
  version: string,
  platform: string,
  helperBundled: boolean,
): string | undefined {
  return platform === 'win32' && !helperBundled ? `${version}-preview` : undefined;
}

/** The languages that the user prefers, the first one first. Test mode may lay them down. */
export function systemLanguages(
  app: Pick<App, 'preferredLanguages' | 'locale'>,
  testLanguages: readonly string[] = [],
): string[] {
  const choices = [testLanguages, app.preferredLanguages(), [app.locale()]];
  const named = choices.map((languages) => languages.filter((language) => language !== ''));
  return named.find((languages) => languages.length > 0) ?? [];
}
