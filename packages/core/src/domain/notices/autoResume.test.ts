import { expect, it } from 'vitest';
import { isAutoResumeMessage, isUsageLimitStop, limitContinueId } from './autoResume.ts';

it.each([
  [{ trigger: 'subagents' }, true],
  [{ auto_resume: { attempt: 1 } }, true],
  [{ clientMsgId: 'qd_auto_resume_1' }, true],
  [{ clientMsgId: limitContinueId(1_700_000_000_000) }, true],
  [{ clientMsgId: 'm1', trigger: 'timer' }, false],
  [{}, false],
])('isAutoResumeMessage of %o is %s', (message, expected) => {
  expect(isAutoResumeMessage(message)).toBe(expected);
});

it.each([
  [{ code: 'rate_limit_exceeded' }, true],
  [{ text: 'Usage Limit reached' }, true],
  [{ text: 'You’ve hit your weekly limit' }, true],
  [{ text: 'You hit your key. There is no limit' }, false],
  [{ text: '额度已用完' }, true],
  [{ code: 'internal', text: '' }, false],
])('isUsageLimitStop of %o is %s', (error, expected) => {
  expect(isUsageLimitStop(error)).toBe(expected);
});
