import { toAttachmentView } from '@qd/core/domain/attachments/attachmentView.ts';
import { localRowKey, rowKey, type UserRow } from '@qd/core/timeline/rows.ts';
import { useMemo, type ReactNode } from 'react';
import type { HeldMessage } from '#app/heldThreads.ts';
import { MessageAttachments, stagedAttachmentRows } from '../../attachments/index.ts';
import { UserBubble, UserContext } from '../../timeline/index.ts';
import './messages.css';

/** Messages that have no session yet, where its transcript will show them. */
export function LocalMessages({
  onRetry,
  children,
}: {
  onRetry?: () => void;
  children: ReactNode;
}) {
  const user = useMemo(
    () => ({
      retry: onRetry,
      renderAttachments: ({ attachments = [] }: UserRow) => (
        <MessageAttachments attachments={attachments} />
      ),
    }),
    [onRetry],
  );
  return (
    <div className="nt-msgs">
      <div>
        <UserContext value={user}>{children}</UserContext>
      </div>
    </div>
  );
}

export interface LocalMessageProps {
  message: Pick<HeldMessage, 'clientMsgId' | 'text' | 'staged'> & { at?: string };
  /** How the message is on its way. */
  outbox?: Pick<UserRow, 'outbox' | 'outboxError' | 'outboxErrorMsg'>;
}

export function LocalMessage({ message, outbox }: LocalMessageProps) {
  const row = useMemo((): UserRow => {
    const { clientMsgId, text, at } = message;
    const turnId = localRowKey(clientMsgId);
    const attachments = stagedAttachmentRows(message).map(toAttachmentView);
    const key = rowKey(turnId, 'user', `${outbox ? 'o' : 'h'}-${clientMsgId}`);
    return { kind: 'user', key, turnId, clientMsgId, text, at, attachments, ...outbox };
  }, [message, outbox]);
  return <UserBubble row={row} />;
}
