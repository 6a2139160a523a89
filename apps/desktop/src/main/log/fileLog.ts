import { appendFile, mkdir, rename, stat } from 'node:fs/promises';
import path from 'node:path';
import { joinLines, scrubLog, scrubLogLine } from './redact.ts';

/** Every message begins with the bracketed name of the area that writes it. */
export type Log = (message: string) => void;

export interface FileLogOptions {
  dir: string;
  name?: string;
  /** What the file may hold before it becomes the previous one. */
  maxBytes?: number;
  now?: () => Date;
}

export interface FileLog {
  /** Never waits and never fails. */
  write: Log;
  /** Resolves when nothing is left to write. */
  flush: () => Promise<void>;
}

const LOG_MAX_BYTES = 1024 * 1024;

/** A scrubbed log of two files, the current and the previous one. */
export function createFileLog(options: FileLogOptions): FileLog {
  const { dir, name = 'main.log', maxBytes = LOG_MAX_BYTES, now = () => new Date() } = options;
  const file = path.join(dir, name);
  const previousFile = file.replace(/\.log$/, '.1.log');
  let pending: string[] = [];
  let writing: Promise<void> | null = null;
  /** Of the current file; unknown before the first write. */
  let size: number | null = null;
  let isBroken = false;

  function write(message: string): void {
    if (isBroken) return;
    pending.push(`${now().toISOString()} ${joinLines(scrubLogLine(message))}\n`);
    writing ??= writePending();
  }

  async function writePending(): Promise<void> {
    try {
      while (pending.length > 0) await append(pending.splice(0));
    } catch (error) {
      isBroken = true;
      pending = [];
      const reason = (error as NodeJS.ErrnoException).code ?? String(error);
      console.error(`[log] 诊断日志写不了，本次运行不再写入：${reason}`);
    }
    // In the same turn as the last look at `pending`, so that no line is left behind.
    writing = null;
  }

  async function append(lines: string[]): Promise<void> {
    let total = size ?? (await openFile());
    let text = '';
    for (const line of lines) {
      const bytes = Buffer.byteLength(line);
      if (total > 0 && total + bytes > maxBytes) {
        if (text) await appendFile(file, text, { mode: 0o600 });
        await rename(file, previousFile).catch(ignoreMissing);
        text = '';
        total = 0;
      }
      text += line;
      total += bytes;
    }
    await appendFile(file, text, { mode: 0o600 });
    size = total;
  }

  /** The log goes on in the file of the run before. */
  async function openFile(): Promise<number> {
    await mkdir(dir, { recursive: true, mode: 0o700 });
    const stats = await stat(file).catch(() => null);
    return stats?.size ?? 0;
  }

  async function flush(): Promise<void> {
    while (writing) await writing;
  }

  return { write, flush };
}

/** Somebody may have deleted the log meanwhile. */
function ignoreMissing(error: unknown): void {
  if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
}

/** The log that every part of the host gets: it also shows on standard error. */
export function teeLog(write: Log): Log {
  return (message) => {
    console.error(scrubLog(message));
    write(message);
  };
}
