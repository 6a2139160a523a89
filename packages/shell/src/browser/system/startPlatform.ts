import type { Platform, PlatformOptions } from './platform.ts';

/** Loads only what this system needs, and not before the browser has been started. */
export async function startPlatform(options: PlatformOptions): Promise<Platform> {
  switch (process.platform) {
    case 'darwin':
      return (await import('./macos.ts')).startMacos(options);
    case 'win32':
      return (await import('./windows.ts')).startWindows(options);
    default:
      return (await import('./linux.ts')).startLinux(options);
  }
}
