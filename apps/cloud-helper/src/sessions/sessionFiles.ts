import { lstat, open, readdir, realpath } from 'node:fs/promises';
import path from 'node:path';
import { isRecord, parseJson } from '@qd/core/json.ts';

/** A session as an agent's tool on this computer has recorded it: one JSON object a line. */
export interface SessionFile {
  /** Its place below the tool's folder, with slashes. */
  place: string;
  path: string;
  byteSize: number;
  modifiedMs: number;
}

export type SessionLine = Record<string, unknown>;

const TAIL_BYTES = 8 * 1024;

/** The files below a folder whose places have this form. Links are left out. */
export async function listSessionFiles(folder: string, form: RegExp): Promise<SessionFile[]> {
  const root = await realpath(folder).catch(() => undefined);
  if (root === undefined) return [];
  const entries = await readdir(root, { recursive: true, withFileTypes: true });
  const files = entries.map(async (entry) => {
    const file = path.join(entry.parentPath, entry.name);
    const place = path.relative(root, file).replaceAll(path.sep, '/');
    return entry.isFile() && form.test(place) ? readFacts(file, place) : undefined;
  });
  return (await Promise.all(files)).filter((file) => file !== undefined);
}

/** Undefined when there is none of this form, or a link stands in its place. */
export async function findSessionFile(
  folder: string,
  form: RegExp,
  place: string,
): Promise<SessionFile | undefined> {
  const root = form.test(place) ? await realpath(folder).catch(() => undefined) : undefined;
  if (root === undefined) return undefined;
  const file = path.join(root, place);
  const isOwn = (await realpath(file).catch(() => undefined)) === file;
  return isOwn ? readFacts(file, place) : undefined;
}

/** Undefined: the tool has just removed it. */
async function readFacts(file: string, place: string): Promise<SessionFile | undefined> {
  const stats = await lstat(file).catch(() => undefined);
  if (!stats?.isFile()) return undefined;
  return { place, path: file, byteSize: stats.size, modifiedMs: stats.mtimeMs };
}

/** The first and the last lines of a file: a list of thousands can't read them all. */
export async function readEnds(
  { path: file, byteSize }: SessionFile,
  headBytes: number,
): Promise<SessionLine[]> {
  const handle = await open(file);
  try {
    const readAt = async (position: number, length: number) => {
      const { buffer, bytesRead } = await handle.read(Buffer.alloc(length), 0, length, position);
      return buffer.toString('utf8', 0, bytesRead);
    };
    if (byteSize <= headBytes + TAIL_BYTES) return linesOf(await readAt(0, byteSize));
    const head = await readAt(0, headBytes);
    const tail = await readAt(byteSize - TAIL_BYTES, TAIL_BYTES);
    return linesOf(`${head}\n${tail}`);
  } finally {
    await handle.close();
  }
}

/** All lines, one after another. */
export async function* readLines({ path: file }: SessionFile): AsyncGenerator<SessionLine> {
  const handle = await open(file);
  // Not `readLines` of the handle, which also breaks lines at signs that JSON leaves as they are.
  let rest = '';
  for await (const text of handle.createReadStream({ encoding: 'utf8' }) as AsyncIterable<string>) {
    const end = text.lastIndexOf('\n');
    if (end === -1) {
      rest += text;
      continue;
    }
    yield* linesOf(rest + text.slice(0, end));
    rest = text.slice(end + 1);
  }
  yield* linesOf(rest);
}

/** A line may be cut off: at the end of what was read, or because the tool is writing it. */
function linesOf(text: string): SessionLine[] {
  return text.split('\n').map(parseJson).filter(isRecord);
}
