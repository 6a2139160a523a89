/*
 * Takes a user's answer to something an agent has asked and hands it to that agent. The approval
 * is looked up by its id in the logs of the sessions, and one that already has a resolution is
 * refused. Then the decision is read and, for an answer, what was given to each question. The log
 * isn't written here: agent.resolveApproval gets the parsed result, and each check throws before
 * that call, so a refused request resolves nothing.
 */
import type { Agent } from '../agent/agent.ts';
import type { ApprovalPayload, ApprovalQuestion } from '@qd/contracts/approval.ts';
import type { Decision } from '../agent/events.ts';
import { findApproval, findResolution } from '../agent/history.ts';
import {
  owns,
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { readText, requireText } from '../params.ts';
import type { SessionLog } from '../sessionLog.ts';

export const approvalHandlers = (agent: Agent) =>
  ({
    'session.AnswerApproval'(params, context) {
      const { log, approval } = approvalOf(params, context);
      const { approval_id, expires_at } = approval;
      const resolution = findResolution(log.events, approval_id);
      if (resolution) {
        // Only what lapsed is answered by the service itself.
        const isExpired = expires_at !== undefined && resolution.answered_by === 'system';
        const details = isExpired ? { reason: 'approval_expired' } : {};
        throw new ServiceError('CONFLICT', undefined, details);
      }
      const decision = readDecision(params);
      // Arguments are evaluated first, so an error from readAnswers stops the call. The session
      // scope counts only together with 'allow'. A denial may carry a trimmed text as its wish;
      // blank text or a plain 'allow' makes the wish undefined.
      agent.resolveApproval(
        log,
        {
          approval_id,
          decision,
          ...(decision === 'allow' &&
            params.scope === 'session' && { approval_scope: 'session' as const }),
          answered_by: context.user.user_id,
        },
        decision === 'answer'
          ? { answers: readAnswers(params, approval) }
          : { wish: (decision === 'deny' && readText(params, 'answer')?.trim()) || undefined },
      );
    },
  }) satisfies OperationHandlers;

function approvalOf(
  params: Params,
  context: CallContext,
): { log: SessionLog; approval: ApprovalPayload } {
  const approvalId = requireText(params, 'approval_id');
  for (const log of context.state.sessions.values()) {
    const approval = findApproval(log.events, approvalId);
    // Ownership is tested inside the search, so an approval of somebody else's workspace ends in
    // the same NOT_FOUND as an id that doesn't exist.
    if (approval && owns(context, log.session.workspace_id)) return { log, approval };
  }
  throw new ServiceError('NOT_FOUND');
}

function readDecision(params: Params): Decision {
  const { decision } = params;
  if (decision === 'allow' || decision === 'deny' || decision === 'answer') return decision;
  throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'decision' });
}

/** The answers by the text of their question. Secrets stay out: the session's log keeps them all. */
function readAnswers(
  params: Params,
  { kind, question = '', questions = [] }: ApprovalPayload,
): Record<string, string | string[]> {
  if (kind === 'secret_request') {
    // It goes straight to the task's environment, which this service lacks, so it is kept nowhere.
    if (readText(params, 'secret_value')?.trim()) return {};
    throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'secret_value' });
  }
  // Without a list of questions the approval has one text, which becomes the key. A missing answer
  // is recorded as an empty string, not refused.
  if (questions.length === 0) return { [question]: readText(params, 'answer') ?? '' };

  const given = Array.isArray(params.answers) ? params.answers : [];
  if (!given.every(isGivenAnswer)) {
    throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'answers' });
  }
  return Object.fromEntries(
    given.flatMap(({ question_id, answers }) => {
      const asked = questions.find((item) => item.question_id === question_id);
      const reason = asked ? answerFault(asked, answers) : 'unknown_question';
      if (reason) throw new ServiceError('INVALID_ARGUMENT', undefined, { reason });
      // A single answer is flattened: ['A'] becomes 'A', while ['A', 'B'] stays an array.
      const answer = answers.length === 1 ? answers[0]! : answers;
      // An answer to a secret question passes the same checks as the others and is then left out
      // of the result.
      return asked && !asked.secret ? [[asked.question, answer]] : [];
    }),
  );
}

interface GivenAnswer {
  question_id: string;
  answers: string[];
}

function isGivenAnswer(value: unknown): value is GivenAnswer {
  const { question_id, answers } = (value ?? {}) as Partial<GivenAnswer>;
  return typeof question_id === 'string' && Array.isArray(answers);
}

/** The reason by which clients explain the refusal. */
function answerFault(
  { options = [], multi_select, allow_other }: ApprovalQuestion,
  answers: readonly string[],
): string | undefined {
  if (!multi_select && answers.length > 1) return 'too_many_answers';
  const labels = options.map(({ label }) => label);
  // Free text is the default: the labels bind only if allow_other is exactly false and there is at
  // least one label. With the labels A and B, the answer C is 'not_an_option' when allow_other is
  // false, and passes when it is unset.
  const isFree = allow_other !== false || labels.length === 0;
  return isFree || answers.every((answer) => labels.includes(answer)) ? undefined : 'not_an_option';
}
