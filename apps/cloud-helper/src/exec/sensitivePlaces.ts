import { lstat } from 'node:fs/promises';
import path from 'node:path';
import { isWithin, realPathOf } from './realPath.ts';

/** Below the home folder: keys, sign-ins and stored passwords. */
const SECRETS = [
  '.ssh',
  '.gnupg',
  '.password-store',
  '.local/share/keyrings',
  'Library/Keychains',
  '.aws',
  '.azure',
  '.kube',
  '.docker',
  '.config/gcloud',
  '.config/gh',
  '.config/op',
  '.netrc',
  '.npmrc',
  '.pypirc',
  '.git-credentials',
  '.config/git/credentials',
  '.mozilla',
  '.config/google-chrome',
  '.config/chromium',
  'Library/Safari',
  'Library/Application Support/Google/Chrome',
  'Library/Application Support/Firefox',
];
/** Below the home folder: what is written there runs by itself later. */
const SETTINGS = [
  '.profile',
  '.bashrc',
  '.bash_profile',
  '.zshrc',
  '.zshenv',
  '.zprofile',
  '.config/fish',
  '.gitconfig',
  '.config/git',
  '.config/autostart',
  '.config/systemd',
  'Library/LaunchAgents',
];
const SYSTEM_SECRETS = [
  '/etc/shadow',
  '/etc/gshadow',
  '/etc/sudoers',
  '/etc/sudoers.d',
  '/etc/ssh',
  '/etc/ssl/private',
  '/root/.ssh',
  '/Library/Keychains',
];
/** Programs read these all the time, so only changes count. */
const SYSTEM = [
  '/etc',
  '/usr',
  '/boot',
  '/var/spool/cron',
  '/private/etc',
  '/System',
  '/Library',
  '/Applications',
];

export interface SensitivePlaces {
  /**
   * The place that a file lies in. Takes real paths. A place around one of the `roots` doesn't count
   * there: the user has picked that very folder for the agent.
   */
  placeOf: (file: string, access: Access, roots: readonly string[]) => string | undefined;
  /** The places that a command names, in its order. A command can still reach others unnamed. */
  namedIn: (command: string, cwd: string, roots: readonly string[]) => Promise<string[]>;
}

export type Access = 'read' | 'write';

export interface SensitivePlacesOptions {
  /** A real path, as `appData`. */
  home: string;
  /** Where the app keeps the user's sign-in. */
  appData: string;
}

export function createSensitivePlaces({ home, appData }: SensitivePlacesOptions): SensitivePlaces {
  const inHome = (names: readonly string[]) => names.map((name) => path.join(home, name));
  const secrets = [...inHome(SECRETS), ...SYSTEM_SECRETS, appData];
  const named = [...secrets, ...inHome(SETTINGS)];
  const unchangeable = [...named, ...SYSTEM];

  function find(
    places: readonly string[],
    file: string,
    roots: readonly string[],
  ): string | undefined {
    const root = roots.find((folder) => isWithin(folder, file));
    return places.find(
      (place) => isWithin(place, file) && !(root !== undefined && isWithin(place, root)),
    );
  }

  return {
    placeOf: (file, access, roots) => find(access === 'read' ? secrets : unchangeable, file, roots),

    async namedIn(command, cwd, roots) {
      const text = command.replaceAll(/["'\\]/g, '').replaceAll(/\$HOME\b|\$\{HOME\}/g, home);
      const places = new Set<string>();
      for (const word of new Set(text.split(/[\s;|&<>(){}=,`]+|:(?=[/~])/))) {
        if (word === '') continue;
        const target = path.resolve(cwd, word.replace(/^~(?=\/|$)/, home));
        // Not every word is a path, nor does every path let itself be followed.
        const file = await realPathOf(target).catch(() => target);
        const place = find(named, file, roots) ?? (await placeAfterMove(word, file));
        if (place !== undefined) places.add(place);
      }
      return [...places];
    },
  };

  /** What leads nowhere from here may do so after a `cd`, as in `cd; cat .ssh/config`. */
  async function placeAfterMove(word: string, file: string): Promise<string | undefined> {
    const wanted = `/${path.normalize(word)}/`;
    const name = SECRETS.find((secret) => wanted.includes(`/${secret}/`));
    if (name === undefined || (await lstat(file).catch(() => undefined))) return undefined;
    return path.join(home, name);
  }
}
