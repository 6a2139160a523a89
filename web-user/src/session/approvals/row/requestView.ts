import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import {
  approvalDecisionText,
  type ApprovalActor,
} from '@qd/core/domain/notices/approvalRecord.ts';
import type { LocalAnswer } from '@qd/core/domain/fold/timelineItem.ts';
import type { ApprovalRow } from '@qd/core/timeline/rows.ts';
import type { Translate } from '#kit/text/useT.ts';
import type { IconName } from '#kit/ui/index.ts';
import { isAsk, isDockKind, isMail } from '../askModel.ts';
import { approvalCardTexts as texts } from '../cardTexts.ts';
import { localDeviceActionName } from '../localDeviceTools.ts';
import { parseMailDetail } from '../mailDetail.ts';
import { secretRecordText, sensitiveResultTexts, sensitiveResult } from '../specialRequests.ts';

/** What is known of a request besides its row. */
export interface RequestFacts {
  row: ApprovalRow;
  /** The user's answer from this page, however it went. */
  given: LocalAnswer | undefined;
  by: ApprovalActor | undefined;
  /** The page has a dock, and that dock takes questions and permissions too. */
  isHosted: boolean;
  takesAsks: boolean;
  /** The agent's tools run on the user's own computer. */
  runsLocally: boolean;
}

/** What stands in the timeline for a request: the way to answer it, or what became of it. */
export type RequestView = 'nothing' | 'note' | 'card' | RequestRecord;

export interface RequestRecord {
  icon: IconName;
  tone?: 'ok' | 'warn';
  text: string;
  /** What was allowed or denied, word for word. */
  command?: string;
  /** What the user wrote. */
  answer?: string;
  /** What the agent asked, and what was answered, in place of the text. */
  answers?: readonly { question: string; text: string }[];
}

export function requestView(facts: RequestFacts, t: Translate): RequestView {
  const { row, given, isHosted, takesAsks } = facts;
  const { approval } = row;
  if (row.resolved || given?.status === 'done' || given?.status === 'conflict') {
    return requestRecord(facts, t);
  }
  if (!isHosted || !isDockKind(approval, takesAsks)) return 'card';
  // The dock shows the whole command. A line about it would only say that there is one.
  return approval.kind === 'permission' ? 'nothing' : 'note';
}

function requestRecord({ row, given, by, ...page }: RequestFacts, t: Translate): RequestRecord {
  const { approval, resolved } = row;
  const { kind, detail } = approval;
  const taken = given?.status === 'done' ? given : undefined;
  const decision = row.decision ?? taken?.decision;
  // The service may have taken another answer before this one.
  const isMine = taken !== undefined && taken.decision === decision;
  const isOwn = isMine || by === 'self';
  const isLate = given?.status === 'conflict';
  const icon = decision === 'deny' ? 'close' : 'check';

  if (kind === 'sensitive_path') {
    const isOthers = !resolved && isLate && !given.expired;
    const text = t(sensitiveResultTexts[sensitiveResult(row, given, isOwn)]);
    return { icon: 'info', text: (isOthers && given.error) || text };
  }
  if (kind === 'secret_request') {
    const record = { resolved, conflict: isLate, error: given?.error, decision, mine: isMine, by };
    return { icon: 'info', text: secretRecordText(approval, record, t) };
  }
  if (kind === 'desktop_help' && (resolved || isMine)) {
    const done = page.runsLocally ? texts.deskDoneLocal : texts.deskDoneCloud;
    const text = decision === 'deny' ? texts.deskSkipped : isOwn ? done : texts.deskDone;
    return { icon, text: t(text) };
  }
  if (isLate) return { icon: 'warnline', tone: 'warn', text: given.error || t(texts.otherDevice) };
  if (isMail(approval)) {
    const { to = '' } = parseMailDetail(detail);
    if (decision === 'allow') return { icon, text: t(texts.mailAllowed, { to }) };
    return { icon, text: t(decision === 'deny' ? texts.mailNotSent : texts.resolved) };
  }

  const command = kind === 'question' ? undefined : commandOf(row, t);
  if (isMine && !(page.isHosted && page.takesAsks && isAsk(approval))) {
    return { ...ownAnswer(taken, t), icon, command };
  }
  const scope = row.scope ?? taken?.scope;
  const head = t(approvalDecisionText({ ...row, decision, scope, by: isMine ? 'self' : by }));
  if (kind !== 'question') return { icon, text: head, command };
  if (decision === 'deny') return { icon, text: isOwn ? t(texts.skippedRequest) : head };
  const isUsers = isOwn || by === undefined || by === 'user';
  const text = taken?.answer || (isUsers ? t(texts.answered) : head);
  const answers = row.answers?.map(({ question, choices }) => {
    return { question, text: choices.join(t(texts.listComma)) };
  });
  const question = questionOf(approval);
  return { icon, text, answers: answers ?? (question ? [{ question, text }] : undefined) };
}

/** What the user has just answered in the timeline itself. */
function ownAnswer({ decision, scope, answer }: LocalAnswer, t: Translate) {
  if (decision === 'deny') {
    return { text: t(texts.denied), answer: answer && t(texts.requirement, { text: answer }) };
  }
  const allowed = scope === 'session' ? texts.allowedForTask : texts.allowedOnce;
  const text = t(decision === 'allow' ? allowed : texts.replied);
  return { text, tone: 'ok' as const, answer };
}

function questionOf({ question, questions = [] }: ApprovalPayload): string | undefined {
  return questions.map((asked) => asked.question).join('\n') || question;
}

function commandOf({ approval: { detail, tool } }: ApprovalRow, t: Translate): string | undefined {
  return detail?.trim() || (tool && t(localDeviceActionName(tool))) || undefined;
}
