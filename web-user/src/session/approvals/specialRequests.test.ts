import type { LocalAnswer } from '@qd/core/domain/fold/timelineItem.ts';
import { formatMessage } from '@qd/core/text.ts';
import { expect, it } from 'vitest';
import { secondsLeft, secretRecordText, sensitiveResult } from './specialRequests.ts';

const expires_at = '2026-01-01T00:01:00Z';
const approval = { approval_id: 'a1', kind: 'sensitive_path', expires_at };
const t = (...[pair, values]: [Parameters<typeof formatMessage>[0], object?]) =>
  formatMessage(pair, 'en', values as never);

it.each([
  { at: '2026-01-01T00:00:29.500Z', expected: 31 },
  { at: '2026-01-01T00:02:00Z', expected: 0 },
])('counts $expected seconds at $at', ({ at, expected }) => {
  expect(secondsLeft({ expires_at }, Date.parse(at))).toBe(expected);
  expect(secondsLeft({ expires_at: 'soon' }, Date.parse(at))).toBeUndefined();
});

const late = { resolvedAt: '2026-01-01T00:01:00Z' };
it.each([
  { row: { decision: 'allow', ...late }, answer: undefined, expected: 'allow' },
  { row: { decision: 'deny', ...late }, answer: undefined, expected: 'expired' },
  {
    row: { decision: 'deny', ...late },
    answer: { decision: 'deny', status: 'done' },
    expected: 'deny',
  },
  { row: { decision: 'deny' }, answer: undefined, expected: 'deny' },
  { row: {}, answer: { decision: 'allow', status: 'done' }, expected: 'allow' },
  { row: {}, answer: { decision: 'allow', status: 'failed' }, expected: 'expired' },
  {
    row: {},
    answer: { decision: 'allow', status: 'conflict', expired: true },
    expected: 'expired',
  },
] as const)('a request with $row and the answer $answer ended as $expected', (ended) => {
  const { row, answer, expected } = ended;
  expect(sensitiveResult({ approval, ...row }, answer as LocalAnswer | undefined, false)).toBe(
    expected,
  );
});

it.each([
  { decision: 'answer', mine: true, text: 'KEY provided. The value stays out of the chat.' },
  { decision: 'deny', mine: true, text: 'You skipped this request' },
  { decision: 'deny', mine: false, by: 'self', text: 'You skipped this request' },
  { decision: 'deny', mine: false, by: 'user', text: 'No secret provided' },
] as const)('a secret that ended with $decision reads “$text”', ({ text, ...record }) => {
  const asked = { approval_id: 'a1', kind: 'secret_request', secret_request: { env_name: 'KEY' } };
  expect(secretRecordText(asked, { resolved: true, conflict: false, ...record }, t)).toBe(text);
});
