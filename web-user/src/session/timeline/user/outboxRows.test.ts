import { attachmentToWire } from '@qd/core/domain/attachments/attachmentView.ts';
import type { OutboxItem } from '@qd/core/realtime/outboxItem.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { expect, it } from 'vitest';
import { pendingOutboxRows } from './outboxRows.ts';

const item = (clientMsgId: string, fields: Partial<OutboxItem> = {}): OutboxItem => ({
  clientMsgId,
  sessionId: 's1',
  text: 'Go',
  status: 'sending',
  createdAt: 0,
  ...fields,
});

it('shows unsent messages until the transcript has them, but none that the app sends by itself', () => {
  const arrived = { kind: 'user', clientMsgId: 'there' } as TimelineRow;
  const failure = { errorText: '发送失败', errorMsg: { zh: '发送失败', en: 'Couldn’t send' } };
  const attachment = { ref: 'a', kind: 'image', name: 'a.png', content_type: 'image/png' };
  const items = [
    item('there'),
    item('qd_limit_continue_1'),
    item('new', { ...failure, attachments: [attachment] }),
    item('late', { ...failure, status: 'failed' }),
  ];

  const rows = pendingOutboxRows([arrived], items);
  expect(rows).toEqual([
    {
      key: 'local-new:user:o-new',
      kind: 'user',
      turnId: 'local-new',
      clientMsgId: 'new',
      text: 'Go',
      attachments: [{ id: 'a', kind: 'image', name: 'a.png', contentType: 'image/png' }],
      outbox: 'sending',
    },
    expect.objectContaining({
      outbox: 'failed',
      outboxError: '发送失败',
      outboxErrorMsg: failure.errorMsg,
    }),
  ]);
  expect(rows[0]?.attachments?.map(attachmentToWire)).toEqual([attachment]);
  expect(pendingOutboxRows([arrived], items)[0]).toBe(rows[0]);
  expect(pendingOutboxRows([], [])).toBe(pendingOutboxRows([arrived], [item('there')]));
});
