import { renameSync } from 'node:fs';

const TRIES = 40;
const DELAY_MS = 5;
/** As Windows refuses it while somebody reads the old file, a virus scanner for one. */
const IN_USE = ['EPERM', 'EACCES', 'EBUSY'];

/** Puts a file in the place of another, so that readers find the old text or the new one. */
export function replaceFile(next: string, file: string): void {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return renameSync(next, file);
    } catch (error) {
      const isInUse = IN_USE.includes((error as NodeJS.ErrnoException).code ?? '');
      if (process.platform !== 'win32' || !isInUse || attempt === TRIES) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, DELAY_MS);
    }
  }
}
