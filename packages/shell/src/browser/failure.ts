import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { BrowserStartError } from './engine/findBrowser.ts';
import { NoAnswerError } from './engine/instance.ts';
import { CrashLoopError } from './engine/keepEngine.ts';
import { fill, type Texts } from './texts.ts';

export interface FailedApp {
  name: string;
  userData: string;
  texts: Texts;
}

export interface Failure {
  /** Why the app can't go on, in one sentence for its user. */
  text: string;
  exitCode: number;
}

/** Something is amiss with the computer, as whoever has started the app can tell by this. */
const UNAVAILABLE = 69;

export function explainFailure(error: unknown, { name, userData, texts }: FailedApp): Failure {
  const reason = reasonOutside(error, userData, texts);
  const own = error instanceof Error ? error.message : String(error);
  return {
    text: fill(reason ?? texts.cannotRun, { name, folder: userData, error: own }),
    exitCode: reason === null ? 1 : UNAVAILABLE,
  };
}

/** Null: the app itself has failed. */
function reasonOutside(error: unknown, userData: string, texts: Texts): string | null {
  if (error instanceof NoAnswerError) return texts.noAnswer;
  try {
    checkWritable(userData);
  } catch (writeError) {
    // Whatever has failed then: the browser, for one, just doesn't start.
    const { code = '' } = writeError as NodeJS.ErrnoException;
    return FULL.includes(code) ? texts.diskFull : texts.cannotWrite;
  }
  if (error instanceof CrashLoopError) return texts.keepsCrashing;
  return error instanceof BrowserStartError ? fill(texts[error.text], error.values) : null;
}

const FULL = ['ENOSPC', 'EDQUOT'];
/** What a browser needs to open its profile. */
const NEEDED_BYTES = 64 * 1024;

/** Fails where nothing can be written, as on a full disk. */
export function checkWritable(folder: string): void {
  const file = path.join(folder, 'write-test');
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(file, Buffer.alloc(NEEDED_BYTES));
  } finally {
    rmSync(file, { force: true });
  }
}
