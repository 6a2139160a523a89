import { mkdtempSync, readdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';

/** Ours carry the number of their process. */
const OURS = /^(?:local-service|desktop)-(\d+)-/;

/** Makes a folder for this run, and clears away those of runs that were killed. */
export function makeTemporaryFolder(kind: 'local-service' | 'desktop'): string {
  const temp = tmpdir();
  for (const name of readdirSync(temp)) {
    const pid = OURS.exec(name)?.[1];
    if (pid && !isRunning(Number(pid))) removeLater(path.join(temp, name));
  }
  return mkdtempSync(path.join(temp, `${kind}-${process.pid}-`));
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    // It runs, but belongs to somebody else.
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** The profile of a browser is large, and nothing waits for its removal. */
function removeLater(folder: string): void {
  // Another run may be at it, too.
  rm(folder, { recursive: true, force: true }).catch(() => {});
}
