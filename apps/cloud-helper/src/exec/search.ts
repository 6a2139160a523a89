import { open, readdir, stat, type FileHandle } from 'node:fs/promises';
import path from 'node:path';
import { setImmediate } from 'node:timers/promises';
import vm from 'node:vm';
import { READ_REAL } from './realPath.ts';
import { failed } from './toolFailure.ts';

export interface SearchOptions {
  /** A folder or a file, by its real path. */
  target: string;
  pattern: string;
  maxHits: number;
  /** Leaves out what an agent may not read unasked. */
  skips: (file: string) => boolean;
  signal: AbortSignal;
}

export interface Hit {
  path: string;
  /** From 1. */
  line: number;
  text: string;
}

interface TextFile {
  file: string;
  text: string;
}

const LEFT_OUT: ReadonlySet<string> = new Set([
  'node_modules',
  'dist',
  'build',
  'target',
  'vendor',
]);
/** What looks like files there is the system itself. Some of it has no end. */
const SYSTEM_FOLDERS: ReadonlySet<string> = new Set(['/proc', '/sys', '/dev']);
const MAX_FILE_BYTES = 1024 * 1024;
const MAX_LINE = 500;
/** How many files are read side by side. */
const BATCH = 64;
/** How much text is searched in one go. */
const PIECE_LENGTH = 256 * 1024;
/** Some patterns take for ever on some lines. Meanwhile this program would answer nobody. */
const PIECE_TIMEOUT_MS = 1_000;

interface Found {
  hits: Hit[];
  truncated: boolean;
}

/** Looks for a regular expression in text files, case ignored. Links are not followed. */
export async function search(options: SearchOptions): Promise<Found> {
  const { signal } = options;
  signal.throwIfAborted();
  const { promise: stopped, reject } = Promise.withResolvers<never>();
  signal.addEventListener('abort', () => reject(signal.reason as Error));
  // A file on a disk that no longer answers would hold it up for ever.
  return Promise.race([searchFiles(options), stopped]);
}

async function searchFiles(options: SearchOptions): Promise<Found> {
  const { target, maxHits, signal } = options;
  const findIn = createFinder(options.pattern);
  const hits: Hit[] = [];
  let batch: string[] = [];

  async function searchBatch(): Promise<void> {
    const files = await Promise.all(batch.map(readText));
    batch = [];
    for (const piece of inPieces(files.filter((file) => file !== undefined))) {
      hits.push(...findIn(piece, maxHits + 1 - hits.length));
      // Others may have asked something meanwhile, or called this off.
      await setImmediate();
      signal.throwIfAborted();
    }
  }

  for await (const file of filesBelow(target, options.skips)) {
    signal.throwIfAborted();
    if (batch.push(file) < BATCH) continue;
    await searchBatch();
    if (hits.length > maxHits) break;
  }
  await searchBatch();
  return { hits: hits.slice(0, maxHits), truncated: hits.length > maxHits };
}

function* inPieces(files: readonly TextFile[]): Generator<TextFile[]> {
  let piece: TextFile[] = [];
  let length = 0;
  for (const file of files) {
    piece.push(file);
    length += file.text.length;
    if (length < PIECE_LENGTH) continue;
    yield piece;
    piece = [];
    length = 0;
  }
  yield piece;
}

function createFinder(pattern: string): (files: readonly TextFile[], maxHits: number) => Hit[] {
  let expression: RegExp;
  try {
    expression = new RegExp(pattern, 'i');
  } catch (error) {
    throw failed('invalid_pattern', (error as Error).message);
  }
  const context = vm.createContext();
  return (files, maxHits) => {
    const hits: Hit[] = [];
    context.find = (): void => {
      for (const { file, text } of files) {
        for (const [index, line] of text.split('\n').entries()) {
          if (hits.length >= maxHits) return;
          if (!expression.test(line)) continue;
          hits.push({ path: file, line: index + 1, text: line.slice(0, MAX_LINE).toWellFormed() });
        }
      }
    };
    try {
      vm.runInContext('find()', context, { timeout: PIECE_TIMEOUT_MS });
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ERR_SCRIPT_EXECUTION_TIMEOUT') throw error;
      throw failed('pattern_too_slow', 'The pattern takes too long. Try a simpler one.');
    }
    return hits;
  };
}

async function* filesBelow(
  target: string,
  skips: (file: string) => boolean,
): AsyncGenerator<string> {
  if ((await stat(target)).isFile()) return yield target;
  const folders = [target];
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    if (SYSTEM_FOLDERS.has(folder)) continue;
    // A folder may be closed to the user, or gone by now.
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    for (const entry of entries.toSorted((a, b) => a.name.localeCompare(b.name))) {
      const file = path.join(folder, entry.name);
      if (skips(file)) continue;
      if (entry.isFile()) yield file;
      else if (entry.isDirectory() && !entry.name.startsWith('.') && !LEFT_OUT.has(entry.name)) {
        folders.push(file);
      }
    }
  }
}

async function readText(file: string): Promise<TextFile | undefined> {
  try {
    await using handle = await open(file, READ_REAL);
    const { size } = await handle.stat();
    if (size > MAX_FILE_BYTES) return undefined;
    const bytes = await readStart(handle, size || MAX_FILE_BYTES + 1);
    if (bytes.length > MAX_FILE_BYTES || bytes.includes(0)) return undefined;
    return { file, text: bytes.toString() };
  } catch {
    // Unreadable files are left out, as binary ones are.
    return undefined;
  }
}

/** Not `readFile`, which reads on to the end where the system tells no size, as for its own files. */
async function readStart(handle: FileHandle, maxBytes: number): Promise<Buffer> {
  const bytes = Buffer.allocUnsafe(maxBytes);
  let length = 0;
  while (length < maxBytes) {
    const { bytesRead } = await handle.read(bytes, length, maxBytes - length);
    if (bytesRead === 0) break;
    length += bytesRead;
  }
  return bytes.subarray(0, length);
}
