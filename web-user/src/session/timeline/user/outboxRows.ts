import { toAttachmentView } from '@qd/core/domain/attachments/attachmentView.ts';
import { isAutoResumeId } from '@qd/core/domain/notices/autoResume.ts';
import type { OutboxItem } from '@qd/core/realtime/outboxItem.ts';
import { localRowKey, rowKey, type TimelineRow, type UserRow } from '@qd/core/timeline/rows.ts';

const NO_ROWS: readonly UserRow[] = [];
const built = new WeakMap<OutboxItem, UserRow>();

/** The user's messages that are on their way, without those that the transcript has already. */
export function pendingOutboxRows(
  rows: readonly TimelineRow[],
  items: readonly OutboxItem[],
): readonly UserRow[] {
  if (items.length === 0) return NO_ROWS;
  const arrived = new Set(rows.map((row) => (row.kind === 'user' ? row.clientMsgId : undefined)));
  const pending = items.filter(
    ({ clientMsgId }) => !arrived.has(clientMsgId) && !isAutoResumeId(clientMsgId),
  );
  return pending.length > 0 ? pending.map(outboxRowOf) : NO_ROWS;
}

/** The same row for the same item. */
function outboxRowOf(item: OutboxItem): UserRow {
  const known = built.get(item);
  if (known) return known;

  const { clientMsgId, text, attachments, status, errorText, errorMsg } = item;
  const turnId = localRowKey(clientMsgId);
  const row: UserRow = {
    key: rowKey(turnId, 'user', `o-${clientMsgId}`),
    kind: 'user',
    turnId,
    clientMsgId,
    text,
    ...(attachments?.length && { attachments: attachments.map(toAttachmentView) }),
    outbox: status,
    ...(status === 'failed' && errorText && { outboxError: errorText, outboxErrorMsg: errorMsg }),
  };
  built.set(item, row);
  return row;
}
