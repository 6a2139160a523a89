import { startLinux } from './linux.ts';
import { startMacos } from './macos.ts';
import type { Platform, PlatformOptions } from './platform.ts';
import { startWindows } from './windows.ts';

export async function startPlatform(options: PlatformOptions): Promise<Platform> {
  switch (process.platform) {
    case 'darwin':
      return startMacos();
    case 'win32':
      return startWindows(options);
    default:
      return startLinux(options);
  }
}
