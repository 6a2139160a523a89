import type { Attachment } from '@qd/contracts/events.ts';
import type { User } from '@qd/contracts/workspace.ts';
import { ZhEnError } from '@qd/core/api/errors.ts';
import { isWorthResending } from '@qd/core/realtime/outboxItem.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import type { AppServices } from '#app/appServices.ts';
import { parseHelperError } from '#app/helperErrors.ts';
import { localRunCodeText } from '#app/localRunErrors.ts';
import { noticeTexts } from '#app/notices/index.ts';
import { isSourceUnavailable } from '#app/sendFailures.ts';
import { createAskAgain } from '#app/services/askAgain.ts';
import { errorTextPair } from '#app/services/errorText.ts';
import type { SidebarSync } from '#app/session-lists/index.ts';
import { setSessionTitleOverride } from '#app/sessions/index.ts';
import { readSession } from '#app/sessions/readSession.ts';
import {
  isExpected,
  pendingTasksOf,
  type PendingTask,
  type StagedFile,
  type TaskMessage,
} from '#app/tasks/index.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { uploadAttachment } from '../../attachments/index.ts';
import { appendToDraft } from '../../composer/index.ts';
import { rememberUrl, userRowTexts } from '../../timeline/index.ts';
import type { SelectionContext } from '../selection/index.ts';
import { planTask } from './planTask.ts';
import { parseTaskForm } from './taskForm.ts';
import { dropSession, giveToChat } from './taskSession.ts';

/** What a task needs of the app on its way to its chat, whatever page is open. */
export interface TaskSender {
  app: AppServices;
  user: Pick<User, 'user_id' | 'features'>;
  workspaceId: string;
  sync: Pick<SidebarSync, 'data' | 'reloadProjects' | 'delta' | 'removeSession'>;
  /** This computer, as a place for tasks. */
  here: SelectionContext['here'];
  /** The task stays, and its page says why. */
  onFailure: (task: PendingTask) => void;
}

const texts = {
  notSent: { zh: '未发送：{why}', en: 'Not sent: {why}' },
};

/**
 * Brings a task to its chat:
 *
 *   waiting → sending → session created → files uploaded → the chat has its first message
 *      ↑         └─ failed
 *      └─ retry ────┘
 *
 * What gets lost on the way is tried again, for as long as with messages. No try makes a second session,
 * and the service keeps none for a task that it has refused.
 */
export function sendTask(sender: TaskSender, { id, pressedAt }: PendingTask): void {
  const { app, user, sync } = sender;
  const { api, platform, outbox, stores } = app;
  const tasks = pendingTasksOf(app, user.user_id);
  const again = createAskAgain(sharedScheduler(), () => void attempt());
  /** What has arrived needn't go again after a loss. */
  const uploads = new Map<File, Attachment>();
  let isStarted = false;
  let hasFirst = false;
  let losses = 0;

  /** Nothing once the user has changed or removed it, or somebody else has signed in. */
  function current(): PendingTask | undefined {
    const task = tasks.find(id);
    const { userId = user.user_id } = stores.account.getState();
    const isSame = task?.status === 'sending' && task.pressedAt === pressedAt;
    return isSame && userId === user.user_id ? task : undefined;
  }
  function now(): PendingTask {
    const task = current();
    if (!task) throw new Error('The task has changed meanwhile');
    return task;
  }

  async function attempt(): Promise<void> {
    try {
      await bring();
      again.done();
    } catch (error) {
      const task = current();
      if (!task) return;
      const loss = lossOf(error);
      if (loss && isExpected(task)) {
        losses += 1;
        // Most pass before anybody could read of them.
        if (losses > 1) tasks.change(id, { why: userRowTexts.resending });
        again.failed(loss);
        return;
      }
      // What was refused may be the repeat of a message that has arrived.
      if (!loss && !hasFirst && (await isInChat(task))) {
        hasFirst = true;
        return attempt();
      }
      if (!current()) return;
      tasks.change(id, {
        status: 'failed',
        why: formatPair(texts.notSent, { why: reasonOf(error) }),
        cause: error,
        // The service would answer the same again.
        ...(!loss && { creation: undefined, sessionId: undefined, refused: task.creation?.key }),
      });
      const showIfStays = (stays: boolean) => stays && tasks.change(id, { refused: undefined });
      if (!loss) void dropSession(sender, task).then(showIfStays);
      sender.onFailure(tasks.find(id) ?? task);
    }
  }

  async function bring(): Promise<void> {
    if (!now().creation) {
      const plan = await planTask(sender, now());
      now();
      tasks.change(id, plan);
    }
    const sessionId = now().sessionId ?? (await createSession());
    if (!isStarted) await start(sessionId);
    isStarted = true;

    const { msgs, runsHere } = now();
    // It has gone to this computer already.
    if (!runsHere && !hasFirst) await sendFirst(sessionId, msgs[0]!);

    const later: { message: TaskMessage; attachments: Attachment[] }[] = [];
    // The user may write on meanwhile.
    for (let message; (message = now().msgs[later.length + 1]);) {
      later.push({ message, attachments: await uploadWhatWorks(sessionId, message) });
    }
    for (const { message, attachments } of later) {
      void outbox.send(sessionId, message.clientMsgId, message.text, { attachments });
    }
    giveToChat(app, tasks, { id, sessionId });
  }

  async function isInChat({ sessionId, runsHere }: PendingTask): Promise<boolean> {
    if (!sessionId || runsHere) return false;
    const session = await readSession(app, sessionId).catch(() => undefined);
    return Boolean(session?.last_seq);
  }

  /** Until the service has it, the task is here: a chat without a message would tell nobody of it. */
  async function sendFirst(session_id: string, message: TaskMessage): Promise<void> {
    const attachments: Attachment[] = [];
    for (const staged of message.staged) attachments.push(await upload(session_id, staged));
    now();
    const { clientMsgId, text } = message;
    const { control_epoch } = stores.sessions.getState().byId.get(session_id) ?? {};
    await api.call(
      'session.SendMessage',
      {
        session_id,
        clientMsgId,
        control_epoch,
        ...(text && { text }),
        ...(attachments.length > 0 && { attachments }),
      },
      { idempotencyKey: clientMsgId, retry: false },
    );
  }

  /** A later message goes without the files that are refused. */
  async function uploadWhatWorks(sessionId: string, { staged }: TaskMessage) {
    const sent: Attachment[] = [];
    for (const item of staged) {
      try {
        sent.push(await upload(sessionId, item));
      } catch (error) {
        if (lossOf(error)) throw error;
        console.warn('补发消息的附件上传失败，只发文字', error);
      }
    }
    return sent;
  }

  async function createSession(): Promise<string> {
    const { key, request } = now().creation!;
    const { session_id: sessionId } = await api.call('session.CreateSession', request, {
      idempotencyKey: key,
      retry: false,
    });
    const task = tasks.find(id);
    if (task?.creation?.key !== key) void dropSession(sender, { sessionId });
    else tasks.change(id, { sessionId });
    setSessionTitleOverride(stores, sessionId, now().msgs[0]!.text);
    return sessionId;
  }

  async function start(sessionId: string): Promise<void> {
    const { msgs, runsHere = false, form } = now();
    const { harness, model } = parseTaskForm(form)!.picked;
    const text = msgs[0]!.text;
    try {
      const session = await readSession(app, sessionId);
      await platform.localRun?.onSessionCreated(session, {
        run_location: runsHere ? 'local' : 'cloud',
        ...(runsHere && { initial_message: text }),
        harness,
        model,
      });
    } catch (error) {
      console.warn('onSessionCreated 失败', error);
      void sync.delta();
      if (!runsHere) return;
      const why = localRunCodeText(parseHelperError(error).code);
      if (why) throw new ZhEnError(why, { cause: error });
      // Something may have run. The user sees that in the chat, and sends the message there.
      await appendToDraft(platform.storage, sessionId, text);
    }
  }

  async function upload(sessionId: string, { file, previewUrl }: StagedFile): Promise<Attachment> {
    const { execMachineId } = parseTaskForm(now().form)!;
    const { files } = platform;
    const localRef = execMachineId !== undefined && files.localRef !== undefined;
    const target = { api, files, sessionId, localRef };
    const attachment = uploads.get(file) ?? (await uploadAttachment(target, file));
    uploads.set(file, attachment);
    // The chat shows the picture from here until it has its own.
    if (previewUrl && attachment.ref) rememberUrl(attachment.ref, previewUrl);
    return attachment;
  }

  tasks.change(id, { status: 'sending', why: undefined, cause: undefined });
  void attempt();
}

/** What kept the service from answering, if that may pass. */
function lossOf(error: unknown): unknown {
  return [error, (error as Error | undefined)?.cause].find(isWorthResending);
}

function reasonOf(error: unknown): TextPair {
  return isSourceUnavailable(error) ? noticeTexts.sourceUnavailable : errorTextPair(error);
}
