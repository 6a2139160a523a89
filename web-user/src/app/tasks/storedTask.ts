import { UNCONFIRMED_MSG } from '@qd/core/realtime/outboxItem.ts';
import { isRecord } from '@qd/core/json.ts';
import { decodeBase64 } from '#kit/page/base64.ts';
import type { PendingTask, StagedFile, TaskMessage } from './pendingTask.ts';

// Tasks are stored with what stands in their files. Large ones are left out and counted.

/** For all files of one task together. */
const MAX_BYTES = 2 * 1024 * 1024;

/** Storage had no room for some of the files. */
const LOST_FILES_MSG = {
  zh: '部分文件已丢失，不会随消息发送',
  en: 'Some files were lost and won’t be sent',
};

interface StoredTask extends Omit<PendingTask, 'msgs' | 'cause' | 'refused'> {
  msgs: StoredMessage[];
}

interface StoredMessage extends Omit<TaskMessage, 'staged'> {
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

const filesOf = ({ msgs }: PendingTask) =>
  msgs.flatMap(({ staged }) => staged.map(({ file }) => file));

/** Whether there is room for all that goes with the task. */
export function isStorable(task: PendingTask): boolean {
  return filesOf(task).reduce((bytes, { size }) => bytes + size, 0) <= MAX_BYTES;
}

/** Reads the task's files, as far as there is room for them. Tells whether that was still to be done. */
export async function readFiles(task: PendingTask): Promise<boolean> {
  let roomLeft = MAX_BYTES;
  let hasRead = false;
  for (const file of filesOf(task)) {
    if (file.size > roomLeft) continue;
    roomLeft -= file.size;
    if (contents.has(file)) continue;
    const data = await file.arrayBuffer().catch(() => undefined);
    if (data) contents.set(file, data);
    hasRead ||= data !== undefined;
  }
  return hasRead;
}

export function storedTask({ cause: _cause, refused: _refused, ...task }: PendingTask): object {
  const msgs = task.msgs.map(({ staged, ...message }): StoredMessage => {
    const files = staged.flatMap(({ file }) => {
      const data = contents.get(file);
      return data ? { name: file.name, type: file.type, data } : [];
    });
    return { ...message, files, lost: staged.length - files.length };
  });
  return { ...task, msgs } satisfies StoredTask;
}

/** Null when there is none, or none that can be read. */
export function readStoredTask(stored: unknown): PendingTask | null {
  if (!isStoredTask(stored)) return null;
  const msgs = stored.msgs.map(({ files, clientMsgId, text, at }) => {
    return { clientMsgId, text, at, staged: files.flatMap((file) => toStaged(file) ?? []) };
  });
  const hasLost = stored.msgs.some(({ files, lost }, index) => {
    return lost > 0 || msgs[index]?.staged.length !== files.length;
  });
  const task = stored.status ? { ...stored, msgs } : fromOlder(stored, msgs);
  return hasLost ? { ...task, status: 'failed', why: LOST_FILES_MSG } : task;
}

/** Older versions kept the chat that waited for a plan, and of other tasks not what they run with. */
function fromOlder({ id, group, form }: StoredTask, msgs: readonly TaskMessage[]): PendingTask {
  const task = { id, group, msgs, pressedAt: 0 };
  return form?.picked
    ? { ...task, form, status: 'waiting' }
    : { ...task, form: {}, status: 'editing', why: UNCONFIRMED_MSG };
}

function isStoredTask(value: unknown): value is StoredTask {
  return (
    isRecord(value) &&
    [value.id, value.group].every(isText) &&
    Array.isArray(value.msgs) &&
    value.msgs.length > 0 &&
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
