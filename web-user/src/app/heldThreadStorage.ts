import { isRecord, parseJson } from '@qd/core/json.ts';
import { decodeBase64 } from '#kit/page/base64.ts';
import type { HeldMessage, HeldThread, StagedFile } from './heldThreads.ts';

// Held chats stand in the page's storage as JSON, with their files as data addresses. That storage is
// small: what finds no room is left out and counted.

export const HELD_THREAD_KEY_PREFIX = 'qd.heldThread:';
let pageStorage = () => sessionStorage;

/**
 * In a browser each window has its own held chat, which goes with it. The desktop app has one window,
 * and a chat that was written there must still be there after the app was quit.
 */
export function keepHeldThreadsAfterQuit(isKept: boolean): void {
  pageStorage = isKept ? () => localStorage : () => sessionStorage;
}

/** For all files of one chat together. */
export const HELD_FILES_MAX_BYTES = 2 * 1024 * 1024;

interface StoredHeldThread extends Omit<HeldThread, 'msgs' | 'lostFiles'> {
  msgs: StoredMessage[];
}

interface StoredMessage extends Omit<HeldMessage, 'staged'> {
  files: StoredFile[];
  /** How many files are missing. */
  lost: number;
}

interface StoredFile {
  name: string;
  type: string;
  /** A data address. */
  data: string;
}

/** Null when there is none, or none that can be read. */
export function readHeldThread(userId: string): HeldThread | null {
  try {
    const stored = parseJson(pageStorage().getItem(keyOf(userId)) ?? '');
    return isStoredThread(stored) ? fromStored(stored) : null;
  } catch {
    // The page may have no storage. The chat is lost with it, and the user writes it again.
    return null;
  }
}

/** Writes the chat unless it is out of date by then. When there is no room, its texts alone. */
export async function storeHeldThread(
  userId: string,
  thread: HeldThread,
  isLatest: () => boolean,
): Promise<void> {
  const stored = await toStored(thread);
  if (!isLatest()) return;
  const isWritten = write(userId, stored) || write(userId, withoutFiles(stored));
  // Whatever stood there before is out of date.
  if (!isWritten) removeStoredThread(userId);
}

export function removeStoredThread(userId: string): void {
  removeKeys((key) => key === keyOf(userId));
}

export function removeStoredThreads(): void {
  removeKeys((key) => key.startsWith(HELD_THREAD_KEY_PREFIX));
}

function keyOf(userId: string): string {
  return `${HELD_THREAD_KEY_PREFIX}${userId}`;
}

function removeKeys(isGone: (key: string) => boolean): void {
  try {
    const storage = pageStorage();
    for (const key of Object.keys(storage)) {
      if (isGone(key)) storage.removeItem(key);
    }
  } catch {
    // A page without storage has nothing to remove.
  }
}

function write(userId: string, stored: StoredHeldThread): boolean {
  try {
    pageStorage().setItem(keyOf(userId), JSON.stringify(stored));
    return true;
  } catch {
    return false;
  }
}

async function toStored({ lostFiles, ...thread }: HeldThread): Promise<StoredHeldThread> {
  let roomLeft = HELD_FILES_MAX_BYTES;
  // Files that an earlier reload has lost stay lost, however often the chat is stored.
  let lostBefore = lostFiles ? 1 : 0;
  const msgs: StoredMessage[] = [];
  for (const { staged, ...message } of thread.msgs) {
    const files: StoredFile[] = [];
    for (const { file } of staged) {
      const data = file.size <= roomLeft ? await readDataUrl(file) : undefined;
      if (data === undefined) continue;
      roomLeft -= file.size;
      files.push({ name: file.name, type: file.type, data });
    }
    msgs.push({ ...message, files, lost: lostBefore + staged.length - files.length });
    lostBefore = 0;
  }
  return { ...thread, msgs };
}

function withoutFiles(stored: StoredHeldThread): StoredHeldThread {
  const msgs = stored.msgs.map((message) => ({
    ...message,
    files: [],
    lost: message.lost + message.files.length,
  }));
  return { ...stored, msgs };
}

function fromStored({ id, title, group, unpaid, ...stored }: StoredHeldThread): HeldThread {
  const msgs = stored.msgs.map(({ files, clientMsgId, text, at }) => {
    return { clientMsgId, text, at, staged: files.flatMap((file) => decodeFile(file) ?? []) };
  });
  const hasLost = stored.msgs.some(({ files, lost }, index) => {
    return lost > 0 || msgs[index]?.staged.length !== files.length;
  });
  const { resume, form } = stored;
  return {
    id,
    title,
    group,
    unpaid,
    msgs,
    ...(resume === true && { resume }),
    ...(hasLost && { lostFiles: true }),
    ...(isRecord(form) && { form }),
  };
}

function isStoredThread(value: unknown): value is StoredHeldThread {
  return (
    isRecord(value) &&
    [value.id, value.title, value.group].every(isText) &&
    typeof value.unpaid === 'boolean' &&
    Array.isArray(value.msgs) &&
    value.msgs.every(isStoredMessage)
  );
}

function isStoredMessage(value: unknown): boolean {
  return (
    isRecord(value) &&
    [value.clientMsgId, value.text, value.at].every(isText) &&
    typeof value.lost === 'number' &&
    Array.isArray(value.files) &&
    value.files.every((file) => isRecord(file) && [file.name, file.type, file.data].every(isText))
  );
}

function isText(value: unknown): boolean {
  return typeof value === 'string';
}

function readDataUrl(file: File): Promise<string | undefined> {
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.addEventListener('loadend', () => {
      resolve(typeof reader.result === 'string' ? reader.result : undefined);
    });
    reader.readAsDataURL(file);
  });
}

function decodeFile({ name, type, data }: StoredFile): StagedFile | undefined {
  try {
    const file = new File([decodeBase64(data.slice(data.indexOf(',') + 1))], name, { type });
    return { file, previewUrl: type.startsWith('image/') ? URL.createObjectURL(file) : '' };
  } catch {
    return undefined;
  }
}
