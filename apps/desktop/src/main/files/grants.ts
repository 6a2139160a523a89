import { realpath } from 'node:fs/promises';
import path from 'node:path';

export interface Grants {
  /** Lets the app use a file, or a folder with all that it holds. Fails when there is none. */
  grant: (file: string) => Promise<void>;
  /** The real path of something that the app may use; null for anything else. */
  granted: (file: string) => Promise<string | null>;
}

/**
 * Knows what the user has shown to the app in this run: picked, dropped or pasted. Whatever path a
 * page names goes through here first, links resolved.
 */
export function createGrants(realPath: (file: string) => Promise<string> = realpath): Grants {
  const roots = new Set<string>();
  const pending = new Set<Promise<void>>();

  return {
    grant(file) {
      const granting = realPath(file)
        .then((real) => void roots.add(real))
        .finally(() => pending.delete(granting));
      pending.add(granting);
      return granting;
    },
    async granted(file) {
      // A page may name a dropped file before its grant is through.
      await Promise.allSettled(pending);
      const real = await realPath(file).catch(() => null);
      const isGranted = real !== null && [...roots].some((root) => isWithin(real, root));
      return isGranted ? real : null;
    },
  };
}

/** Whether a real path is the root itself or lies below it. */
export function isWithin(real: string, root: string): boolean {
  return real === root || real.startsWith(root.endsWith(path.sep) ? root : root + path.sep);
}
