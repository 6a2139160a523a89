import { rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { removeDesktopEntry } from './system/desktopEntry.ts';
import { systemKeyEntry } from './system/secrets.ts';

/** Takes back what the runtime and the app have left on a Linux computer. The app must not run. */
export async function forgetApp({ appId, userData }: { appId: string; userData: string }) {
  await removeDesktopEntry(appId);
  // Without a key store there is no key.
  await systemKeyEntry(appId)
    .then((entry) => entry.deletePassword())
    .catch(() => {});
  // The browser keeps its caches under the same name.
  const caches = process.env.XDG_CACHE_HOME ?? path.join(homedir(), '.cache');
  for (const folder of [userData, path.join(caches, path.basename(userData))]) {
    await rm(folder, { recursive: true, force: true });
  }
}
