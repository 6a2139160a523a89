import { uiErrorText } from '#app/services/errorText.ts';
import {
  getHandoffDraft,
  handoffDraft,
  stashFirstMessage,
  takeFirstMessage,
  type PendingNewTask,
} from '#app/shell/index.ts';
import { translate } from '#kit/text/language.ts';
import type { NewTaskFlowHost } from './flowHost.ts';
import { flowTexts as texts } from './flowTexts.ts';
import type { NewTaskForm } from './newTaskForm.ts';
import { uploadMessages } from './uploadMessages.ts';

/** More than it usually takes to draw a session's page. */
const OPENING_MS = 2_000;

export interface SessionEntry {
  /** Read at the moment of its use. */
  host: () => NewTaskFlowHost;
  pending: PendingNewTask;
  sessionId: string;
  /** What was chosen when the message went out. */
  form: NewTaskForm;
  isLocal: boolean;
  sentAt: number;
  /** The page takes the message that the token stands for. */
  openPage: (firstToken?: string) => void;
}

/** `left`: the user has gone on to something else. `discarded`: the session is gone again. */
export type SessionEntryEnd = { state: 'opened' | 'left' } | { state: 'discarded'; why: string };

/** Starts a session that was just created, hands it the pending message, and opens its page. */
export async function enterSession(entry: SessionEntry): Promise<SessionEntryEnd> {
  const { host, pending, sessionId, form, isLocal } = entry;
  const { harness, model } = form.picked;
  try {
    const runLocation = isLocal ? 'local' : 'cloud';
    await host().afterCreate(sessionId, { runLocation, text: pending.text, harness, model });
  } catch (error) {
    console.warn('onSessionCreated 失败', error);
    if (isLocal) return endLocalStart(entry, error);
  }
  // The message has gone to this computer already.
  return isLocal ? openSession(entry) : deliver(entry);
}

/** Whatever ran on this computer, the message isn't lost. */
async function endLocalStart(entry: SessionEntry, error: unknown): Promise<SessionEntryEnd> {
  const { host, pending, sessionId } = entry;
  const why = await host()
    .discardLocal(sessionId, error)
    .catch(() => null);
  if (why !== null) return { state: 'discarded', why };

  const { text, staged } = pending;
  const notice = translate(texts.notSent, { why: uiErrorText(error) });
  handoffDraft(sessionId, { text, files: staged, notice });
  return openSession(entry);
}

/** Leaves the messages for the session's page, which sends them. */
async function deliver(entry: SessionEntry): Promise<SessionEntryEnd> {
  const { host, pending, sessionId, form, sentAt } = entry;
  const { clientMsgId, text, followUps = [] } = pending;
  const upload = (file: File) => host().uploadAttachment(sessionId, file, form.execMachineId);
  try {
    const message = { text, clientMsgId, sentAt, ...(await uploadMessages(pending, upload)) };
    return await openSession(entry, stashFirstMessage(sessionId, message));
  } catch (error) {
    const all = [pending, ...followUps];
    const files = all.flatMap(({ staged }) => staged);
    handoffDraft(sessionId, {
      text: joinTexts(all.map((message) => message.text)),
      files: files.map(({ file }) => ({ file, previewUrl: '' })),
      notice: translate(texts.uploadFailed, { msg: uiErrorText(error) }),
    });
    const end = await openSession(entry);
    // The composer there makes its own.
    for (const { previewUrl } of files) URL.revokeObjectURL(previewUrl);
    return end;
  }
}

async function openSession(
  { host, pending, sessionId, openPage }: SessionEntry,
  firstToken?: string,
): Promise<SessionEntryEnd> {
  // That page sends the message once it is drawn. Whoever goes elsewhere before must not lose it.
  const sendUntaken = () => {
    const message = takeFirstMessage(firstToken, sessionId);
    if (!message) return;
    host().sendFirst(sessionId, message);
    // The next page must not offer it again.
    host().pending.change(pending, (now) => ({ ...now, isDelivered: true }));
  };
  setTimeout(sendUntaken, OPENING_MS);
  // Until then the user writes on in this one.
  await host().loadSessionPage();
  await host().pageUncovered();

  const isHere = host().isInView(pending);
  const unsent = getHandoffDraft(sessionId);
  if (!isHere && !unsent) {
    // The user has gone on to something else, perhaps to write there. The list leads to the chat.
    sendUntaken();
    return { state: 'left' };
  }
  const draft = isHere ? host().takeLaterDraft() : undefined;
  if (draft) {
    const { text = '', files = [], notice } = unsent ?? {};
    handoffDraft(sessionId, {
      text: joinTexts([text, draft.text]),
      files: [...files, ...draft.files],
      notice,
    });
  }
  openPage(firstToken);
  return { state: 'opened' };
}

function joinTexts(parts: readonly string[]): string {
  return parts.filter(Boolean).join('\n\n');
}
