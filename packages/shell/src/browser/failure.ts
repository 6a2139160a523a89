import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { BrowserStartError } from './engine/findBrowser.ts';
import { NoAnswerError } from './engine/instance.ts';
import { CrashLoopError } from './engine/keepEngine.ts';
import type { Texts } from './texts.ts';

export interface FailedApp {
  name: string;
  userData: string;
  texts: Texts;
}

/** Why the app can't go on, in one sentence for its user. */
export function failureText(error: unknown, { name, userData, texts }: FailedApp): string {
  return textOf(error, userData, texts).replace('{name}', name).replace('{folder}', userData);
}

function textOf(error: unknown, userData: string, texts: Texts): string {
  if (error instanceof NoAnswerError) return texts.noAnswer;
  try {
    checkWritable(userData);
  } catch (writeError) {
    // Whatever has failed then: the browser, for one, just doesn't start.
    const { code = '' } = writeError as NodeJS.ErrnoException;
    return FULL.includes(code) ? texts.diskFull : texts.cannotWrite;
  }
  if (error instanceof CrashLoopError) return texts.keepsCrashing;
  if (error instanceof BrowserStartError) return error.message;
  return texts.cannotRun.replace('{error}', error instanceof Error ? error.message : String(error));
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
