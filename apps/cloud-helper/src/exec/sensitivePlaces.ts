import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import path from 'node:path';
import { isWithin, realPathOf, waysOf } from './realPath.ts';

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
  '.pgpass',
  '.my.cnf',
  '.vault-token',
  '.cargo/credentials',
  '.cargo/credentials.toml',
  '.config/rclone',
  '.claude.json',
  '.claude/.credentials.json',
  '.codex/auth.json',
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

/** What takes a command to another folder. A bare `cd` goes home, and `grep -C 3` nowhere. */
const MOVE = /(?:^|[\s;&|(])(?:cd|pushd|-C(?! *\d)|--directory)(?=$|[\s=;&|)])[ =]*([^\s;&|()]*)/;
/** What reads all that lies below a folder, with no need to name it. */
const READS_BELOW =
  /\b(?:rg|ag|ack|tar|zip|rsync|xargs)\s|\s-exec|[(`]find\s|\bwhile read\s|\b(?:[ef]?grep|cp|scp|diff|rm)\s(?:.*\s)?-(?:\w*[rRa]|-recursive)/;
const WILDCARD = /[*?[]/;
/** Stands for several words, as "~/.{npm,net}rc" does. */
const CHOICE = /([^\s;|&<>(){}=,`]*)\{([^\s{}]*,[^\s{}]*)\}([^\s;|&<>(){}=,`]*)/g;

export interface SensitivePlaces {
  /**
   * The place that a file lies in, by any of the ways to it. A place around one of the `roots` doesn't
   * count there: the user has picked that very folder for the agent.
   */
  placeOf: (
    ways: readonly string[],
    access: Access,
    roots: readonly string[],
  ) => string | undefined;
  /**
   * The places that a command names, in its order: also folders around some, when it reads all in
   * there. A command can still reach others unnamed.
   */
  namedIn: (command: string, cwd: string, roots: readonly string[]) => Promise<string[]>;
}

export type Access = 'read' | 'write';

interface Place {
  place: string;
  /** Where it really is, and where the links in it lead. */
  real: readonly string[];
}

export interface SensitivePlacesOptions {
  /** A real path, as `appData`. */
  home: string;
  /** Where the app keeps the user's sign-in. */
  appData: string;
}

/** An agent that reads file after file needn't wait for each of the places each time. */
const FRESH_MS = 1_000;

/** Gives the places as they are now, or were a moment ago. */
export function watchSensitivePlaces(
  options: SensitivePlacesOptions,
): () => Promise<SensitivePlaces> {
  let found: Promise<SensitivePlaces> | undefined;
  let foundMs = 0;
  return () => {
    const nowMs = performance.now();
    if (!found || nowMs - foundMs > FRESH_MS) {
      found = findSensitivePlaces(options);
      foundMs = nowMs;
    }
    return found;
  };
}

/** Looks where they are: many keep them elsewhere, behind links. */
export async function findSensitivePlaces(
  options: SensitivePlacesOptions,
): Promise<SensitivePlaces> {
  const { home, appData } = options;
  const locate = (names: readonly string[]): Promise<Place[]> =>
    Promise.all(
      names.map(async (name) => {
        const place = path.resolve(home, name);
        const links = (await readdir(place, { withFileTypes: true }).catch(() => []))
          .filter((entry) => entry.isSymbolicLink())
          .map((entry) => path.join(place, entry.name));
        const real = await Promise.all(
          [place, ...links].map((file) => realPathOf(file).catch(() => file)),
        );
        // A link to everything makes nothing sensitive.
        return { place, real: real.filter((file) => !isWithin(file, home)) };
      }),
    );
  const [secrets, settings] = await Promise.all([
    locate([...SECRETS, ...SYSTEM_SECRETS, appData]),
    locate(SETTINGS),
  ]);
  const named = [...secrets, ...settings];
  const unchangeable = [...named, ...SYSTEM.map((place) => ({ place, real: [] }))];

  function find(
    places: readonly Place[],
    ways: readonly string[],
    roots: readonly string[],
  ): string | undefined {
    const holds = (folder: string) =>
      ways.some((way) => {
        const root = roots.find((one) => isWithin(one, way));
        return mayLieIn(folder, way) && !(root !== undefined && isWithin(folder, root));
      });
    return places.find(({ place, real }) => holds(place) || real.some(holds))?.place;
  }

  return {
    placeOf: (ways, access, roots) => find(access === 'read' ? secrets : unchangeable, ways, roots),

    async namedIn(command, cwd, roots) {
      const text = command
        .replaceAll(/["'\\]/g, '')
        .replaceAll(/\$HOME\b|\$\{HOME\}/g, home)
        .replaceAll(CHOICE, (_word, before: string, choices: string, after: string) =>
          choices.replaceAll(/[^,]+/g, `${before}$&${after}`),
        );
      const resolveIn = (folder: string, word: string) =>
        path.resolve(folder, word.replace(/^~(?=\/|$)/, home));
      // Words count from the folder that the command is in by then.
      let folder = cwd;
      const targets = text.split(MOVE).flatMap((part, index) => {
        if (index % 2 === 1) folder = resolveIn(folder, part || home);
        const words = index % 2 === 1 ? ['.'] : part.split(/[\s;|&<>(){}=,`]+|:(?=[/~])/);
        return words.filter(Boolean).map((word) => resolveIn(folder, word));
      });
      const readsBelow = READS_BELOW.test(text);
      const places = new Set<string>();
      for (const target of new Set([cwd, ...targets])) {
        // Not every word is a path, nor does every path let itself be followed.
        const ways = await waysOf(target).catch(() => [target, target] as const);
        const place = leadTo(ways, roots) ?? (readsBelow ? folderAround(ways[1]) : undefined);
        if (place !== undefined) places.add(place);
      }
      return [...places];
    },
  };

  /** The place that a word leads to. It is the folder around them when the shell completes it to several. */
  function leadTo(ways: readonly string[], roots: readonly string[]): string | undefined {
    const [start = '', ...rest] = ways[0]!.split(WILDCARD);
    if (rest.length === 0) return find(named, ways, roots);
    const found = named.filter((one) => existsSync(one.place) && find([one], ways, roots));
    return found.length > 1 ? path.dirname(`${start}-`) : found[0]?.place;
  }

  function folderAround(folder: string): string | undefined {
    return secrets.some(({ place }) => isWithin(folder, place)) ? folder : undefined;
  }
}

/** Whether a path leads into a folder, also one that the shell completes: "~/.n*rc". */
function mayLieIn(folder: string, target: string): boolean {
  if (isWithin(folder, target)) return true;
  if (!WILDCARD.test(target)) return false;
  const parts = target.split(path.sep).slice(0, folder.split(path.sep).length);
  return path.matchesGlob(folder, parts.join(path.sep));
}
