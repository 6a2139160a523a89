import { rowKey, type TimelineRow, type TimelineRowKind } from '../../timeline/rows.ts';
import { splitAnswerChunks } from '../agent-text/answerChunks.ts';
import { toAttachmentView } from '../attachments/attachmentView.ts';
import { modelSwitchNoticeParts } from '../notices/modelSwitch.ts';
import type {
  AssistantItem,
  ModelSwitchItem,
  NoticeItem,
  TimelineItem,
  TurnItem,
} from '../fold/timelineItem.ts';

export interface ItemPlace {
  turnId: string;
  seq: number | undefined;
  /** The latest turn before the item, in its block. */
  turn: TurnItem | undefined;
}

/**
 * The rows of an item that shares none with its neighbours: anything but thinking and tool calls.
 */
export function itemRows(item: TimelineItem, { turnId, seq, turn }: ItemPlace): TimelineRow[] {
  const place = (kind: TimelineRowKind, partId = item.key) => ({
    key: rowKey(turnId, kind, partId),
    turnId,
  });

  switch (item.kind) {
    case 'user': {
      const { outbox: _outbox, attachments, ...user } = item;
      return [{ ...user, ...place('user'), attachments: attachments?.map(toAttachmentView) }];
    }
    case 'assistant':
      return answerRows(item, turnId);
    case 'turn': {
      const { at: startedAt, endAt: endedAt, end, durationMs, continued, local, key: runId } = item;
      const span = { turnId, seq, startedAt, endedAt, end, durationMs, continued };
      return [
        { ...span, ...place('turnGap'), kind: 'turnGap' },
        { ...span, ...place('runHead'), kind: 'runHead', runId, local, approvals: [], process: [] },
      ];
    }
    case 'plan': {
      const { seq: _seq, ...plan } = item;
      return [{ ...plan, ...place('plan', item.planId) }];
    }
    case 'approval': {
      const { local: _local, ...approval } = item;
      const approvalId = item.approval.approval_id;
      return [{ ...approval, ...place('approval', approvalId), approvalId }];
    }
    case 'result':
      return [{ ...item, ...place('result'), seq, at: turn?.endAt, sources: turn?.sources }];
    case 'plangate':
      return [{ ...item, ...place('planGate'), kind: 'planGate' }];
    case 'schedule':
    case 'superseded':
    case 'divider':
      return [{ ...item, ...place(item.kind) }];
    case 'notice':
      return [noticeRow(item, turnId, seq)];
    case 'mswitch':
      return [modelSwitchRow(item, turnId, seq)];
    case 'thinking':
    case 'tool':
      return [];
  }
}

function answerRows(item: AssistantItem, turnId: string): TimelineRow[] {
  const { seq, parent, text, media } = item;
  const messageId = item.mid ?? item.key;
  const { chunks } = splitAnswerChunks(text);
  if (chunks.length === 0 && !media) chunks.push({ index: 0, markdown: '', hash: '' });

  const rows: TimelineRow[] = chunks.map((chunk, position) => ({
    key: rowKey(turnId, 'answerChunk', `${messageId}#${chunk.index}`),
    kind: 'answerChunk',
    turnId,
    seq,
    parent,
    messageId,
    ...chunk,
    last: position === chunks.length - 1,
  }));
  if (media) {
    rows.push({
      key: rowKey(turnId, 'media', messageId),
      kind: 'media',
      turnId,
      seq,
      parent,
      messageId,
      images: media.map(toAttachmentView),
      caption: media.find(({ caption }) => caption)?.caption,
    });
  }
  return rows;
}

function noticeRow(item: NoticeItem, turnId: string, seq: number | undefined): TimelineRow {
  const { key, tone, text, msg, action, code, detail, icon, rn: runEnv, timer, regroup } = item;
  if (tone === 'danger') {
    const errorKey = rowKey(turnId, 'error', key);
    return { key: errorKey, kind: 'error', turnId, seq, code, text, msg, detail, action };
  }
  return {
    key: rowKey(turnId, 'status', key),
    kind: 'status',
    turnId,
    seq,
    variant: runEnv ? 'runEnv' : 'notice',
    tone,
    text,
    msg,
    action,
    icon,
    runEnv,
    timer,
    regroup,
  };
}

function modelSwitchRow(
  item: ModelSwitchItem,
  turnId: string,
  seq: number | undefined,
): TimelineRow {
  const { kind: _kind, key, reason, from, toRef: to, ...modelSwitch } = item;
  const { pre, name, post } = modelSwitchNoticeParts(item);
  return {
    key: rowKey(turnId, 'status', key),
    kind: 'status',
    turnId,
    seq,
    variant: 'modelSwitch',
    text: pre + name + post,
    modelSwitch,
    ...((reason === 'auto_fallback' || reason === 'auto_fallback_restore') && {
      fallback: { reason, from, to },
    }),
  };
}
