import { toAttachmentView } from '@qd/core/domain/attachments/attachmentView.ts';
import { localRowKey, rowKey, type UserRow } from '@qd/core/timeline/rows.ts';
import { useMemo } from 'react';
import type { PendingTask, TaskMessage } from '#app/tasks/index.ts';
import { useT } from '#kit/text/useT.ts';
import { LoadingIndicator } from '#kit/ui/index.ts';
import { MessageAttachments, stagedAttachmentRows } from '../attachments/index.ts';
import { PlanGateCard, UserBubble, UserContext, type UserEnv } from '../timeline/index.ts';
import { newTaskPageTexts as texts } from './newTaskPageTexts.ts';
import './taskMessages.css';
import type { TaskWait } from './taskWait.ts';

export interface TaskMessagesProps extends Pick<UserEnv, 'retry' | 'edit' | 'remove'> {
  task: PendingTask;
  /** What has to be there before the task can go out. */
  wait: TaskWait | undefined;
  onUpgrade: () => void;
}

/** The messages of a task where its chat will show them, and how they are on their way. */
export function TaskMessages({ task, wait, onUpgrade, ...actions }: TaskMessagesProps) {
  const { msgs } = task;
  const { retry, edit, remove } = actions;
  const t = useT();
  const user = useMemo(
    () => ({
      retry,
      edit,
      remove,
      renderAttachments: ({ attachments = [] }: UserRow) => (
        <MessageAttachments attachments={attachments} />
      ),
    }),
    [retry, edit, remove],
  );
  return (
    <div className="nt-msgs">
      <div>
        <UserContext value={user}>
          {msgs.map((message, index) => (
            <div key={message.clientMsgId}>
              <Message message={message} task={index === 0 && !wait ? task : undefined} />
              {wait === 'plan' && (
                <PlanGateCard
                  clientMsgId={message.clientMsgId}
                  at={message.at}
                  card={index === msgs.length - 1}
                  done={false}
                  onUpgrade={onUpgrade}
                />
              )}
            </div>
          ))}
        </UserContext>
        {wait === 'server' && (
          <LoadingIndicator className="nt-coming" label={t(texts.heldForServer)} />
        )}
      </div>
    </div>
  );
}

interface MessageProps {
  message: TaskMessage;
  /** Of the message that tells how the task is on its way. */
  task: PendingTask | undefined;
}

function Message({ message, task }: MessageProps) {
  const row = useMemo((): UserRow => {
    const { clientMsgId, text, at } = message;
    const turnId = localRowKey(clientMsgId);
    const attachments = stagedAttachmentRows(message).map(toAttachmentView);
    const key = rowKey(turnId, 'user', `h-${clientMsgId}`);
    const row = { kind: 'user', key, turnId, clientMsgId, text, at, attachments } as const;
    if (!task) return row;
    const { status, why } = task;
    if (status === 'failed') return { ...row, outbox: 'failed', outboxErrorMsg: why };
    return { ...row, outbox: why ? 'resending' : 'sending' };
  }, [message, task]);
  return <UserBubble row={row} />;
}
