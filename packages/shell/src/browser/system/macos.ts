import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { browserNotifications } from './browserNotifications.ts';
import { launch } from './launch.ts';
import { noTray } from './noTray.ts';
import { promptOf, type Platform, type PlatformOptions } from './platform.ts';

const run = promisify(execFile);

/** Texts come as arguments: in the script itself they could do more than show. */
const CHOOSE_FOLDER = `on run {prompt}
  return POSIX path of (choose folder with prompt prompt)
end run`;
const SHOW_ERROR = `on run {title, details}
  display alert title message details as critical
end run`;
const CANCELLED = '-128';

export function startMacos(options: PlatformOptions): Platform {
  async function open(...args: string[]): Promise<void> {
    await run('/usr/bin/open', args);
  }

  return {
    openExternal: (url) => open(url),
    openFile: (file) => open(file),
    showFile: (file) => open('-R', file),
    async pickFolder(folder) {
      try {
        const { stdout } = await run('/usr/bin/osascript', ['-e', CHOOSE_FOLDER, promptOf(folder)]);
        // `/Users/me/app/` and a newline become `/Users/me/app`.
        return stdout.replace(/\/?\n$/, '');
      } catch (error) {
        // Cancelling ends the script with an error like any other, told apart only by this number
        // in its error output.
        if (String((error as { stderr?: string }).stderr).includes(CANCELLED)) return null;
        throw error;
      }
    },
    // `launch` stops waiting after three seconds, so an alert left open doesn't hold up the
    // caller.
    showError: (title, text) => launch('/usr/bin/osascript', ['-e', SHOW_ERROR, title, text]),
    notifications: browserNotifications(options),
    hasTrayArea: async () => false,
    createTray: noTray,
    registerScheme: async () => {
      throw new Error('On macOS an app names its schemes in its bundle.');
    },
  };
}
