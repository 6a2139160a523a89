import { cutText } from '@qd/core/text.ts';
import type { HeldMessage, HeldThread } from '#app/heldThreads.ts';
import { randomUuid } from '#app/platform/auth/deviceId.ts';
import { translate } from '#kit/text/language.ts';
import { flowTexts } from './flowTexts.ts';
import { heldFormOf, type NewTaskForm } from './newTaskForm.ts';

const MAX_TITLE_LENGTH = 40;

export interface HeldAddition {
  messages: readonly HeldMessage[];
  /** The user has no paid plan. */
  unpaid: boolean;
  form: NewTaskForm;
}

/** Puts messages into the chat that waits for a plan, or begins it with them. */
export function holdMessages(
  thread: HeldThread | null,
  { messages, unpaid, form }: HeldAddition,
): HeldThread {
  if (thread) {
    const msgs = [...thread.msgs, ...messages];
    return { ...thread, msgs, unpaid: thread.unpaid || unpaid };
  }
  const [firstLine = ''] = messages[0]?.text.split('\n', 1) ?? [];
  return {
    id: `local_${randomUuid()}`,
    title: cutText(firstLine, MAX_TITLE_LENGTH) || translate(flowTexts.filesOnly),
    group: groupOf(form),
    msgs: messages,
    unpaid,
    form: heldFormOf(form),
  };
}

/** What is left of the chat once these messages have been sent. Null when that is nothing. */
export function withoutMessages(
  thread: HeldThread,
  sent: readonly Pick<HeldMessage, 'clientMsgId'>[],
): HeldThread | null {
  const ids = new Set(sent.map(({ clientMsgId }) => clientMsgId));
  const msgs = thread.msgs.filter(({ clientMsgId }) => !ids.has(clientMsgId));
  return msgs.length > 0 ? { ...thread, msgs } : null;
}

/** The list in which the new chat will stand. */
export function groupOf({ project }: Pick<NewTaskForm, 'project'>): string {
  return project?.project_id ?? '';
}
