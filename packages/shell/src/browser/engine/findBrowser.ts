import { accessSync, constants, readFileSync, statSync } from 'node:fs';
import path from 'node:path';
import { fill, textsIn, type Texts } from '../texts.ts';

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
];

const MAC_APPS = ['Chromium', 'Google Chrome', 'Microsoft Edge'];
const WINDOWS_PROGRAMS = [
  'Chromium\\Application\\chrome.exe',
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
];

const DEBIAN_PROGRAM = '/usr/lib/chromium/chromium';

type BrowserFault = Extract<keyof Texts, 'noBrowser' | `browser${string}`>;

/** There is no browser that the app could run on. Its text tells the user what to do. */
export class BrowserStartError extends Error {
  override name = 'BrowserStartError';
  readonly text: BrowserFault;
  readonly values: Readonly<Record<string, string>>;

  constructor(text: BrowserFault, values: Readonly<Record<string, string>> = {}, cause?: unknown) {
    super(fill(textsIn('en')[text], values), { cause });
    this.text = text;
    this.values = values;
  }
}

/** The program that CHROMIUM names, else an installed browser of the Chromium family. */
export function findBrowser(env: NodeJS.ProcessEnv = process.env): string {
  if (env.CHROMIUM) return env.CHROMIUM;
  const all = candidates(env).filter(isProgram);
  const found = all.find((program) => !isSnap(program)) ?? all[0];
  if (found === undefined) throw new BrowserStartError('noBrowser');
  return found;
}

/**
 * The same for the app's own windows. Debian's launcher is a script that first runs some twenty others,
 * to gather settings that only matter to the user's own browser.
 */
export function findEngine(env: NodeJS.ProcessEnv = process.env): string {
  const program = findBrowser(env);
  const isLauncher = !env.CHROMIUM && program === '/usr/bin/chromium' && isProgram(DEBIAN_PROGRAM);
  return isLauncher ? DEBIAN_PROGRAM : program;
}

function candidates(env: NodeJS.ProcessEnv): string[] {
  switch (process.platform) {
    case 'darwin':
      return ['/Applications', path.join(env.HOME ?? '', 'Applications')].flatMap((folder) =>
        MAC_APPS.map((app) => path.join(folder, `${app}.app/Contents/MacOS/${app}`)),
      );
    case 'win32':
      return [env.LOCALAPPDATA, env.ProgramFiles, env['ProgramFiles(x86)']]
        .filter((folder) => folder !== undefined)
        .flatMap((folder) => WINDOWS_PROGRAMS.map((program) => path.join(folder, program)));
    default:
      return NAMES.flatMap((name) =>
        (env.PATH ?? '').split(path.delimiter).map((folder) => path.join(folder, name)),
      );
  }
}

/** Snaps reach no hidden folder of the user's, and so not the app's. Ubuntu's own Chromium is one. */
export function isSnap(program: string): boolean {
  if (program.startsWith('/snap/')) return true;
  if (!isProgram(program) || statSync(program).size > 10_000) return false;
  // A script that leads there.
  return readFileSync(program).includes('/snap/');
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
}
