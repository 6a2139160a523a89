import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import { isRecord, recordOf } from '../../json.ts';
import { lookUp } from '../../lookUp.ts';
import type { TextPair } from '../../text.ts';

/** Who decided an approval: this user, another one, a rule of the task, the permission mode, or this computer. */
export type ApprovalActor = 'self' | 'user' | 'runner' | 'system' | 'local';

export interface ApprovalDecision {
  /** "allow" or "deny"; anything else is an answer. */
  decision?: string;
  /** "session" when the same kind of action is allowed for the whole task. */
  scope?: string;
  auto?: boolean;
  by?: ApprovalActor;
}

const approvalDecisionTexts = {
  resolved: { zh: '已处理', en: 'Resolved' },
  selfAllowTask: { zh: '你允许了本任务内的同类操作', en: 'You allowed for this task' },
  selfAllow: { zh: '你允许了', en: 'You allowed' },
  selfDeny: { zh: '你拒绝了', en: 'You denied' },
  selfAnswer: { zh: '你回复了', en: 'You replied' },
  ruleAllow: { zh: '已按本任务规则允许', en: 'Allowed by this task’s rule' },
  autoDeny: { zh: '已自动拒绝', en: 'Auto-denied' },
  autoAnswer: { zh: '已自动回复', en: 'Auto-replied' },
  modeAllow: {
    zh: '切换权限模式后已自动允许',
    en: 'Auto-allowed after the permission mode changed',
  },
  localAllowTask: {
    zh: '已在本机允许本任务内的同类操作',
    en: 'Allowed similar actions for this task on this computer',
  },
  localAllow: { zh: '已在本机允许', en: 'Allowed on this computer' },
  localDeny: { zh: '已在本机拒绝', en: 'Denied on this computer' },
  localAnswer: { zh: '已在本机回复', en: 'Replied on this computer' },
  allowTask: { zh: '已允许本任务内的同类操作', en: 'Allowed similar actions for this task' },
  allow: { zh: '已允许', en: 'Allowed' },
  deny: { zh: '已拒绝', en: 'Denied' },
  answer: { zh: '已回复', en: 'Replied' },
} as const satisfies Record<string, TextPair>;

type DecisionKey = keyof typeof approvalDecisionTexts;
type DecisionTexts = Record<'allowTask' | 'allow' | 'deny' | 'answer', DecisionKey>;

const TEXTS_BY_ACTOR: Readonly<Record<ApprovalActor, DecisionTexts>> = {
  self: { allowTask: 'selfAllowTask', allow: 'selfAllow', deny: 'selfDeny', answer: 'selfAnswer' },
  runner: { allowTask: 'ruleAllow', allow: 'ruleAllow', deny: 'autoDeny', answer: 'autoAnswer' },
  system: { allowTask: 'modeAllow', allow: 'modeAllow', deny: 'autoDeny', answer: 'autoAnswer' },
  local: {
    allowTask: 'localAllowTask',
    allow: 'localAllow',
    deny: 'localDeny',
    answer: 'localAnswer',
  },
  user: { allowTask: 'allowTask', allow: 'allow', deny: 'deny', answer: 'answer' },
};

export function approvalActor(
  answeredBy: string | undefined,
  userId: string | undefined,
): ApprovalActor | undefined {
  if (!answeredBy) return undefined;
  if (answeredBy === 'runner' || answeredBy === 'local' || answeredBy === 'system') {
    return answeredBy;
  }
  return answeredBy === userId ? 'self' : 'user';
}

export function approvalDecisionText(record: ApprovalDecision): TextPair {
  return approvalDecisionTexts[decisionKey(record)];
}

/** What the user has answered to one of the agent's questions. */
export interface QuestionAnswer {
  question: string;
  /** At least one. */
  choices: readonly string[];
}

/**
 * The user's answers to the agent's questions, from the output of the tool that asked them.
 * Answers to secret questions are never shown.
 */
export function parseQuestionAnswers(
  approval: Pick<ApprovalPayload, 'question' | 'questions'>,
  output: unknown,
): readonly QuestionAnswer[] | undefined {
  const { answers } = recordOf(output);
  if (!isRecord(answers)) return undefined;

  const questions = approval.questions?.length ? approval.questions : [approval];
  const given = questions
    .filter((question) => !('secret' in question && question.secret))
    .map(({ question = '' }) => ({ question, choices: choicesOf(lookUp(answers, question)) }))
    .filter(({ choices }) => choices.length > 0);
  return given.length > 0 ? given : undefined;
}

function choicesOf(answer: unknown): string[] {
  return (Array.isArray(answer) ? answer : [answer])
    .filter((choice) => typeof choice === 'string')
    .map((choice) => choice.trim())
    .filter((choice) => choice !== '');
}

function decisionKey({ decision, scope, auto, by }: ApprovalDecision): DecisionKey {
  if (!decision) return 'resolved';
  const texts = TEXTS_BY_ACTOR[by ?? 'user'];
  if (decision === 'deny') return texts.deny;
  if (decision !== 'allow') return texts.answer;
  if (auto && by === undefined) return 'ruleAllow';
  return scope === 'session' ? texts.allowTask : texts.allow;
}
