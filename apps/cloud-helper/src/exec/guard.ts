import { stat } from 'node:fs/promises';
import path from 'node:path';
import type { MachinePolicy } from '@qd/contracts/machine.ts';
import { isWithin, realPathOf, waysOf } from './realPath.ts';
import type { Access, SensitivePlaces } from './sensitivePlaces.ts';
import { denied, failed } from './toolFailure.ts';

/** Decides for each tool call what it may touch. */
export interface Guard {
  /** The folder that relative paths start from. */
  root: string;
  /** The real path of a file that the call may read or change. */
  file: (name: string, access: Access) => Promise<string>;
  /**
   * The folder that a command may start in. Where it goes from there can't be held: it runs with the
   * user's own permissions. Only the sensitive places that it names are asked about.
   */
  command: (command: string, cwd?: string) => Promise<string>;
  /** Whether a search leaves a file out, rather than ask about each. */
  hides: (file: string) => boolean;
}

export interface GuardOptions {
  places: Places;
  sensitive: SensitivePlaces;
  mode: MachinePolicy['sensitive_paths_mode'];
  home: string;
  /** This program's own data: whoever writes there sets the rules. */
  ownData: string;
  ask: (place: string) => Promise<boolean>;
}

/** Where the tools of a session may work. Real paths. */
export interface Places {
  /** Relative paths and commands start in the first. */
  roots: readonly string[];
  /** What files may be touched in. Null: anywhere. */
  areas: readonly string[] | null;
}

export function createGuard(options: GuardOptions): Guard {
  const { places, sensitive, mode, home, ownData, ask } = options;
  const { roots, areas } = places;
  const root = roots[0]!;

  function isOwnData(file: string): boolean {
    // Chats without a project work in folders of their own in there.
    const isChatFile = (folder: string) => isWithin(ownData, folder) && isWithin(folder, file);
    return isWithin(ownData, file) && !roots.some(isChatFile);
  }

  async function resolveInside(name: string): Promise<[own: string, target: string]> {
    if (name.includes('\0')) throw failed('invalid_argument', 'A path holds no NUL.');
    const ways = await waysOf(path.resolve(root, name.replace(/^~(?=\/|$)/, home)));
    const [, target] = ways;
    if (isOwnData(target) || (areas && !areas.some((area) => isWithin(area, target)))) {
      const message = `${target} lies outside the folders that the user has opened to agents.`;
      throw denied('outside_scope', message);
    }
    return ways;
  }

  async function consent(place: string): Promise<void> {
    if (mode === 'allow' || (mode !== 'deny' && (await ask(place)))) return;
    throw denied('sensitive_path', `The user doesn't let agents touch ${place}.`);
  }

  return {
    root,
    hides: (file) =>
      isOwnData(file) ||
      (mode !== 'allow' && sensitive.placeOf([file], 'read', roots) !== undefined),
    async file(name, access) {
      const ways = await resolveInside(name);
      const [, target] = ways;
      if (sensitive.placeOf(ways, access, roots) === undefined) return target;
      await consent(target);
      // While the user was thinking, a link may have come in the way.
      if ((await realPathOf(target)) === target) return target;
      throw denied('outside_scope', `${target} has been replaced.`);
    },
    async command(command, cwd = '.') {
      const [, folder] = await resolveInside(cwd);
      if (!(await stat(folder)).isDirectory()) throw failed('not_found', `${folder} is no folder.`);
      for (const place of await sensitive.namedIn(command, folder, roots)) await consent(place);
      return folder;
    },
  };
}
