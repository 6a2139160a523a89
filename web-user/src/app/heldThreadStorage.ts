import { isRecord } from '@qd/core/json.ts';
import { decodeBase64 } from '#kit/page/base64.ts';
import type { HeldMessage, HeldThread, StagedFile } from './heldThreads.ts';

// Held chats are stored with what stands in their files. Large ones are left out and counted.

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
  /** Older versions have stored a data address. */
  data: ArrayBuffer | string;
}

/** What stands in files. A page that is about to go can't read them any more. */
const contents = new WeakMap<File, ArrayBuffer>();

/** Reads the chat's files, as far as there is room for them. Tells whether that was still to be done. */
export async function readFiles({ msgs }: HeldThread): Promise<boolean> {
  let roomLeft = HELD_FILES_MAX_BYTES;
  let hasRead = false;
  for (const { file } of msgs.flatMap(({ staged }) => staged)) {
    if (file.size > roomLeft) continue;
    roomLeft -= file.size;
    if (contents.has(file)) continue;
    const data = await file.arrayBuffer().catch(() => undefined);
    if (data) contents.set(file, data);
    hasRead ||= data !== undefined;
  }
  return hasRead;
}

export function storedHeldThread({ lostFiles, ...thread }: HeldThread): object {
  const msgs = thread.msgs.map(({ staged, ...message }, index): StoredMessage => {
    const files = staged.flatMap(({ file }) => {
      const data = contents.get(file);
      return data ? { name: file.name, type: file.type, data } : [];
    });
    // Files that an earlier reload has lost stay lost, however often the chat is stored.
    const lostBefore = lostFiles && index === 0 ? 1 : 0;
    return { ...message, files, lost: lostBefore + staged.length - files.length };
  });
  return { ...thread, msgs } satisfies StoredHeldThread;
}

/** Null when there is none, or none that can be read. */
export function readHeldThread(stored: unknown): HeldThread | null {
  return isStoredThread(stored) ? fromStored(stored) : null;
}

function fromStored({ id, title, group, unpaid, ...stored }: StoredHeldThread): HeldThread {
  const msgs = stored.msgs.map(({ files, clientMsgId, text, at }) => {
    return { clientMsgId, text, at, staged: files.flatMap((file) => toStaged(file) ?? []) };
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
    value.files.every(
      (file) =>
        isRecord(file) &&
        [file.name, file.type].every(isText) &&
        (isText(file.data) || file.data instanceof ArrayBuffer),
    )
  );
}

function isText(value: unknown): boolean {
  return typeof value === 'string';
}

function toStaged({ name, type, data }: StoredFile): StagedFile | undefined {
  try {
    const bytes = typeof data === 'string' ? decodeBase64(data.slice(data.indexOf(',') + 1)) : data;
    const file = new File([bytes], name, { type });
    if (bytes instanceof ArrayBuffer) contents.set(file, bytes);
    return { file, previewUrl: type.startsWith('image/') ? URL.createObjectURL(file) : '' };
  } catch {
    return undefined;
  }
}
