import { serviceNow } from '@qd/browser/serviceClock.ts';
import { isRecord } from '@qd/core/json.ts';
import { UNCONFIRMED_MSG } from '@qd/core/realtime/outboxItem.ts';
import { compareTexts, type TextPair } from '@qd/core/text.ts';
import { translate } from '#kit/text/language.ts';
import { HELD_FILES_MAX_BYTES } from '../heldThreadStorage.ts';
import type { TypedStore } from '../typed/index.ts';
import { heldThreadsOf, heldThreadStore, LOST_FILES_MSG, type HeldThread } from '../heldThreads.ts';
import type { PendingNewTask } from './shellContext.tsx';

// A task's first message stands on the page alone until its session has it. The copy for the next page
// is kept as a held chat is, files included, beside the user's own.

/** What the next page needs of the task, besides its messages, to go on with the same session. */
type Kept = Pick<PendingNewTask, 'createKey' | 'asked' | 'home' | 'noSession' | 'errorMsg'>;

const prefixOf = (userId: string) => `pending:${userId}:`;
const copyOf = (typed: TypedStore, userId: string, { clientMsgId }: { clientMsgId: string }) =>
  heldThreadStore(typed, prefixOf(userId) + clientMsgId);

/** The requests of a page that goes end in failures just before. What comes next mustn't read of them. */
const FAILURE_DELAY_MS = 500;
const noting = new Map<string, ReturnType<typeof setTimeout>>();

export function keepPendingTask(typed: TypedStore, userId: string, task: PendingNewTask): void {
  if (!isOnlyHere(task)) {
    dropPendingTask(typed, userId, task);
    return;
  }
  const copy = copyOf(typed, userId, task);
  const sentAt = copy.get()?.msgs[0]?.at ?? new Date(serviceNow()).toISOString();
  const keep = () => copy.set(asHeldThread(task, sentAt));
  clearTimeout(noting.get(task.clientMsgId));
  if (task.status === 'failed') noting.set(task.clientMsgId, setTimeout(keep, FAILURE_DELAY_MS));
  else keep();
}

export function dropPendingTask(typed: TypedStore, userId: string, task: PendingNewTask): void {
  clearTimeout(noting.get(task.clientMsgId));
  noting.delete(task.clientMsgId);
  copyOf(typed, userId, task).set(null);
}

function asHeldThread(task: PendingNewTask, at: string): HeldThread {
  const { clientMsgId, text, staged, followUps = [], group } = task;
  const { createKey, asked, home, noSession, errorMsg } = task;
  const first = { clientMsgId, text, staged, at };
  const form: Kept = { createKey, asked, home, noSession, errorMsg };
  return {
    id: clientMsgId,
    title: '',
    group,
    unpaid: false,
    msgs: [first, ...followUps],
    form: { ...form },
  };
}

/** The tasks that an earlier page left behind, for the user to send again, in the order in which they were sent. */
export function readPendingTasks(typed: TypedStore, userId: string): readonly PendingNewTask[] {
  return heldThreadsOf(typed, prefixOf(userId))
    .toSorted((a, b) => compareTexts(a.msgs[0]?.at, b.msgs[0]?.at))
    .flatMap((thread) => fromHeldThread(thread) ?? []);
}

function fromHeldThread({ msgs, group, form, lostFiles }: HeldThread): PendingNewTask | null {
  const [first, ...followUps] = msgs;
  if (!first || !isKept(form)) return null;
  const { clientMsgId, text, staged } = first;
  const errorMsg: TextPair = lostFiles ? LOST_FILES_MSG : (form.errorMsg ?? UNCONFIRMED_MSG);
  return {
    ...form,
    clientMsgId,
    group,
    text,
    staged,
    followUps,
    status: 'failed',
    error: translate(errorMsg),
    errorMsg,
  };
}

/** Whether the copy has room for the task's files. */
export function canKeepPendingTask(task: PendingNewTask): boolean {
  if (!isOnlyHere(task)) return true;
  const files = [task, ...(task.followUps ?? [])].flatMap(({ staged }) => staged);
  return files.reduce((bytes, { file }) => bytes + file.size, 0) <= HELD_FILES_MAX_BYTES;
}

/** A held chat keeps its messages until there is a session for them. */
function isOnlyHere({ isDelivered, fromHeld, sessionId }: PendingNewTask): boolean {
  return !isDelivered && (fromHeld === undefined || sessionId !== undefined);
}

function isKept(value: unknown): value is Kept {
  return isRecord(value) && typeof value.createKey === 'string' && typeof value.home === 'string';
}
