import { readdir, rm, rmdir } from 'node:fs/promises';
import path from 'node:path';
import { messageOf } from '@qd/core/messageOf.ts';
import { forgetApp } from '@qd/shell/browser/forgetApp.ts';
import type { Shell } from '@qd/shell/shell.ts';
import { placeUserData } from '../host.ts';
import {
  INCOMING_FOLDER,
  CURRENT_LINK,
  type InstalledApp,
  PREVIOUS_LINK,
  REFUSED_FILE,
  VERSIONS_FOLDER,
} from './installedApp.ts';

export interface UninstallOptions {
  shell: Pick<Shell, 'app'>;
  installed: InstalledApp;
  appId: string;
}

/** Removes the installed app with all that it keeps on this computer. What is in the cloud stays. */
export async function uninstall({ shell, installed, appId }: UninstallOptions): Promise<void> {
  const { app } = shell;
  placeUserData(app, null);
  if (!app.lock()) {
    console.error(`${app.name} runs. Quit it first.`);
    return app.exit(1);
  }
  try {
    await forgetApp({ appId, userData: app.paths.userData });
    await removeProgram(installed);
    app.exit(0);
  } catch (error) {
    console.error(messageOf(error));
    app.exit(1);
  }
}

async function removeProgram({ root }: InstalledApp): Promise<void> {
  // Whoever unpacked the package may have more in the same folder.
  for (const name of [
    VERSIONS_FOLDER,
    CURRENT_LINK,
    PREVIOUS_LINK,
    REFUSED_FILE,
    INCOMING_FOLDER,
  ]) {
    await rm(path.join(root, name), { recursive: true, force: true });
  }
  if ((await readdir(root)).length === 0) await rmdir(root);
}
