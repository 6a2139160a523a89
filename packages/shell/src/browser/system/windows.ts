/*
 * Carries out the host's wishes on Windows by starting programs of the system: rundll32 opens
 * addresses and files, explorer selects a file, PowerShell shows boxes and reg writes the
 * registry. Each of these runs as its own process, and the caller waits for its end. A failure
 * reaches the caller except in showFile.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { browserNotifications } from './browserNotifications.ts';
import { noTray } from './noTray.ts';
import { promptOf, type Platform, type PlatformOptions } from './platform.ts';

const run = promisify(execFile);

/** Texts come by the environment: in the script itself they could do more than show. */
const CHOOSE_FOLDER = `
Add-Type -AssemblyName System.Windows.Forms
$dialog = New-Object System.Windows.Forms.FolderBrowserDialog
$dialog.Description = $env:QD_PROMPT
if ($dialog.ShowDialog() -eq 'OK') { [Console]::OutputEncoding = [Text.Encoding]::UTF8; $dialog.SelectedPath }`;

const SHOW_ERROR = `
Add-Type -AssemblyName System.Windows.Forms
[Windows.Forms.MessageBox]::Show($env:QD_PROMPT, $env:QD_TITLE, 'OK', 'Error')`;

export function startWindows(options: PlatformOptions): Platform {
  const { command, name } = options;

  async function open(target: string): Promise<void> {
    await run('rundll32', ['url.dll,FileProtocolHandler', target]);
  }

  /** Gives what the script prints. */
  async function runScript(script: string, texts: NodeJS.ProcessEnv): Promise<string> {
    // Windows Forms dialogs need a single-threaded apartment, hence -STA. No profile is read, as
    // its output would mix with the answer.
    const args = ['-NoProfile', '-STA', '-Command', script];
    const { stdout } = await run('powershell', args, { env: { ...process.env, ...texts } });
    return stdout.trim();
  }

  return {
    openExternal: open,
    openFile: open,
    async showFile(file) {
      // Quoted as a whole, as Node would, a path with a blank or comma counts for nothing. The program
      // ends with code 1 whatever happens.
      const options = { windowsVerbatimArguments: true };
      await run('explorer', [`/select,"${file}"`], options).catch(() => {});
    },
    async pickFolder(folder) {
      // A cancelled dialog prints nothing, and the empty string becomes null.
      return (await runScript(CHOOSE_FOLDER, { QD_PROMPT: promptOf(folder) })) || null;
    },
    async showError(title, text) {
      await runScript(SHOW_ERROR, { QD_TITLE: title, QD_PROMPT: text });
    },
    notifications: browserNotifications(options),
    hasTrayArea: async () => false,
    createTray: noTray,
    async registerScheme(scheme) {
      const key = `HKCU\\Software\\Classes\\${scheme}`;
      // Quotes keep a path with blanks in one piece: C:\My app\a.exe gives "C:\My app\a.exe" "%1",
      // and Windows puts the address in place of %1.
      const start = [...command, '%1'].map((argument) => `"${argument}"`).join(' ');
      // The user's own branch of the registry needs no administrator. Without /f, reg would ask
      // before replacing a value and wait.
      await run('reg', ['add', key, '/ve', '/d', `URL:${name()}`, '/f']);
      await run('reg', ['add', key, '/v', 'URL Protocol', '/d', '', '/f']);
      await run('reg', ['add', `${key}\\shell\\open\\command`, '/ve', '/d', start, '/f']);
    },
  };
}
