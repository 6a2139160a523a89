import type { ApprovalPayload, ApprovalQuestion } from '@qd/contracts/approval.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Translate } from '#kit/text/useT.ts';
import type { ApprovalChoice } from './answers/index.ts';
import { approvalCardTexts as texts } from './cardTexts.ts';
import { localDevicePrompt } from './localDeviceTools.ts';

// How a permission and a question are asked. The dock and the form in the timeline draw the same
// model, each in its own way.

export interface AskModel {
  /** A form with several questions, which are answered together. */
  isForm: boolean;
  isPermission: boolean;
  /** What the user's own words decide: on a permission they tell what to do instead. */
  ownWords: 'answer' | 'deny';
  /** At least one. */
  questions: readonly AskQuestion[];
}

export interface AskQuestion {
  id: string;
  header?: string;
  title: AskTitle;
  command?: string;
  options: readonly AskOption[];
  isMultiple: boolean;
  /** The user may answer in own words. */
  isFree: boolean;
  isSecret: boolean;
}

/** A title that names a tool, in three parts, or a plain one. */
export type AskTitle = string | { before: string; tool: string; after: string };

export interface AskOption {
  label: string;
  description?: string;
  /** What to send for it. In a form the label is the answer. */
  choice?: ApprovalChoice;
}

/** A question, or a permission that a rule for the whole task may cover. An e-mail is neither. */
export function isAsk({ kind, action }: ApprovalPayload): boolean {
  return kind === 'question' || isPlainPermission({ kind, action });
}

/** A permission that a rule for the whole task may answer. */
export function isPlainPermission({
  kind,
  action,
}: Pick<ApprovalPayload, 'kind' | 'action'>): boolean {
  return kind === 'permission' && !action;
}

/** An e-mail that waits for the user's consent. */
export function isMail({ kind, action }: ApprovalPayload): boolean {
  return kind === 'permission' && Boolean(action);
}

/** Whether the dock above the composer shows the request. `takesAsks` says what the page marked. */
export function isDockKind(approval: ApprovalPayload, takesAsks: boolean): boolean {
  const needsUser = ['desktop_help', 'sensitive_path', 'secret_request'].includes(approval.kind);
  return needsUser || (takesAsks && isAsk(approval));
}

export type ApprovalCardKind = 'approval' | 'choice' | 'question';

export function approvalCardKind({
  kind,
  options = [],
  questions = [],
}: ApprovalPayload): ApprovalCardKind {
  if (kind !== 'question') return 'approval';
  const choices = questions.length > 0 ? questions.length === 1 && questions[0]?.options : options;
  return choices && choices.length > 0 ? 'choice' : 'question';
}

const CARD_TITLES: Readonly<Record<ApprovalCardKind, TextPair>> = {
  approval: texts.approvalTitle,
  choice: texts.chooseTitle,
  question: texts.questionTitle,
};

export function approvalCardTitle(approval: ApprovalPayload): TextPair {
  return CARD_TITLES[approvalCardKind(approval)];
}

/** What the timeline says of a question that the dock shows. */
export function approvalNoteTitle(approval: ApprovalPayload): TextPair {
  const kind = approvalCardKind(approval);
  return kind === 'question' ? texts.waitingReply : CARD_TITLES[kind];
}

export function askOf(approval: ApprovalPayload, t: Translate): AskModel {
  const { kind, question, questions = [], options = [], detail } = approval;
  const single = { id: 'q', command: detail, isMultiple: false, isFree: true, isSecret: false };

  if (kind !== 'question') {
    return {
      isForm: false,
      isPermission: true,
      ownWords: 'deny',
      questions: [
        { ...single, title: permissionTitle(approval, t), options: permissionOptions(approval, t) },
      ],
    };
  }
  if (questions.length > 0) {
    const asked = questions.map(formQuestion);
    return { isForm: true, isPermission: false, ownWords: 'answer', questions: asked };
  }
  const choices = options.map((label): AskOption => ({
    label,
    choice: { decision: 'answer', answer: label },
  }));
  const title = question || t(texts.agentAsks);
  return {
    isForm: false,
    isPermission: false,
    ownWords: 'answer',
    questions: [{ ...single, title, options: choices }],
  };
}

function formQuestion({ question_id, header, question, ...asked }: ApprovalQuestion): AskQuestion {
  const { options = [], multi_select, allow_other, secret } = asked;
  return {
    id: question_id,
    header,
    title: question,
    options,
    isMultiple: multi_select ?? false,
    isFree: allow_other !== false || options.length === 0,
    isSecret: secret ?? false,
  };
}

function permissionOptions({ action }: ApprovalPayload, t: Translate): AskOption[] {
  const once: AskOption = { label: t(texts.allowOnce), choice: { decision: 'allow' } };
  const forTask: AskOption = {
    label: t(texts.allowForTask),
    choice: { decision: 'allow', scope: 'session' },
  };
  const never: AskOption = { label: t(texts.dontAllow), choice: { decision: 'deny' } };
  return action ? [once, never] : [once, forTask, never];
}

function permissionTitle({ question, tool }: ApprovalPayload, t: Translate): AskTitle {
  if (question) return question;
  if (!tool) return t(texts.runIt);
  const prompt = localDevicePrompt(tool);
  return prompt ? t(prompt) : { before: t(texts.runToolPre), tool, after: t(texts.runToolPost) };
}

/** What the user has chosen and typed so far, by question. Choices stand in the order of the clicks. */
export interface AskEntries {
  picked: Readonly<Record<string, readonly string[]>>;
  texts: Readonly<Record<string, string>>;
}

/** One entry for each question, with the choices before the user's own words. */
export function buildQuestionAnswers(
  questions: readonly Pick<AskQuestion, 'id'>[],
  { picked, texts: typed }: AskEntries,
): NonNullable<ApprovalChoice['answers']> {
  return questions.map(({ id }) => {
    const text = typed[id]?.trim();
    return { question_id: id, answers: [...(picked[id] ?? []), ...(text ? [text] : [])] };
  });
}
