import type { ApprovalPayload, ApprovalQuestion } from '@qd/contracts/approval.ts';
import { isRecord } from '../../json.ts';
import type { PlanEntry } from '../fold/timelineItem.ts';

// Agents write the items of a plan and the words of a question themselves, and an imported chat may
// hold anything. What has another form than it should is left out, so that the rest can be drawn.

const PLAN_STATUSES: ReadonlySet<unknown> = new Set<PlanEntry['status']>([
  'pending',
  'in_progress',
  'completed',
  'failed',
  'skipped',
]);

export function readPlanItems(items: unknown): PlanEntry[] {
  return recordsIn(items).map((item) => {
    const { status } = item;
    return {
      ...textsOf(item, ['id', 'title', 'active_title', 'detail']),
      ...(PLAN_STATUSES.has(status) && { status: status as PlanEntry['status'] }),
    };
  });
}

const readApprovals = new WeakMap<ApprovalPayload, ApprovalPayload>();

/** The same object for the same request, since views compare it by identity. */
export function readApproval(payload: ApprovalPayload): ApprovalPayload {
  const known = readApprovals.get(payload);
  if (known) return known;

  const { tool, question, detail, options, questions, ...others } = payload;
  const approval: ApprovalPayload = {
    ...others,
    ...textsOf({ tool, question, detail }, ['tool', 'question', 'detail']),
    ...(Array.isArray(options) && { options: options.filter(isText) }),
    ...(Array.isArray(questions) && { questions: recordsIn(questions).flatMap(readQuestion) }),
  };
  readApprovals.set(payload, approval);
  return approval;
}

function readQuestion(asked: Record<string, unknown>): ApprovalQuestion[] {
  const { question_id, question = '', header, options, ...others } = asked;
  if (!isText(question_id) || !isText(question)) return [];
  const labelled = recordsIn(options).flatMap(({ label, description }) =>
    isText(label) ? [{ label, ...textsOf({ description }, ['description']) }] : [],
  );
  return [
    {
      ...others,
      question_id,
      question,
      ...textsOf({ header }, ['header']),
      ...(Array.isArray(options) && { options: labelled }),
    },
  ];
}

function recordsIn(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

function textsOf<Name extends string>(
  record: Readonly<Partial<Record<Name, unknown>>>,
  names: readonly Name[],
): Partial<Record<Name, string>> {
  const texts = names.filter((name) => isText(record[name])).map((name) => [name, record[name]]);
  return Object.fromEntries(texts) as Partial<Record<Name, string>>;
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}
