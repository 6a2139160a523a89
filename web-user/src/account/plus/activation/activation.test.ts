import { afterEach, expect, it } from 'vitest';
import { setLanguage } from '#kit/text/language.ts';
import { activationPhaseTexts, checkoutPhase, type CheckoutFacts } from './checkoutPhase.ts';
import { plusResumeAction, plusResumeIntent, sanitizeIntent } from './planReturn.ts';
import { plusResumeText } from './resumeText.ts';

afterEach(() => setLanguage('zh'));

it.each<Partial<CheckoutFacts> & { phase: string }>([
  { plus: { state: 'active' }, order: { status: 'closed' }, canceled: true, phase: 'success' },
  { order: { status: 'paid' }, elapsedMs: 9_000, phase: 'provisioning' },
  { plus: { state: 'pending' }, canceled: true, phase: 'provisioning' },
  { order: { status: 'closed', closed_reason: 'canceled_by_user' }, phase: 'canceled' },
  { order: { status: 'closed' }, canceled: true, phase: 'failed' },
  { order: { status: 'refunded' }, phase: 'failed' },
  { order: { status: 'pending' }, canceled: true, elapsedMs: 9_000, phase: 'canceled' },
  { elapsedMs: 1_001, phase: 'timeout' },
  { elapsedMs: 1_000, phase: 'confirming' },
])('takes $plus, $order, canceled $canceled after $elapsedMs ms for $phase', (facts) => {
  const { phase, ...known } = facts;
  const usual = { plus: null, canceled: false, elapsedMs: 0, limitMs: 1_000 };
  expect(checkoutPhase({ ...usual, ...known })).toBe(phase);
});

it('never says that nothing was charged where money came back', () => {
  setLanguage('en');
  expect(activationPhaseTexts('failed').text).toContain('weren’t charged');
  expect(activationPhaseTexts('failed', { isRefunded: true }).text).toBe(
    'This payment was refunded. You can subscribe again.',
  );
});

it('takes of a stored intent only what fits', () => {
  const repos = ['a/b', 'a/b', '../etc', 'a/..', 'a/.git', 7, '-a/b'];
  expect(sanitizeIntent({ kind: 'github.import', repos })).toEqual({
    ...{ kind: 'github.import', repos: ['a/b', 'a/.git'] },
  });
  expect(sanitizeIntent({ kind: 'github.import', repos: ['..'] })).toBeUndefined();
  const many = Array.from({ length: 60 }, (_, index) => `a/${index}`);
  expect(sanitizeIntent({ kind: 'github.import', repos: many })).toMatchObject({
    repos: many.slice(0, 50),
  });

  const draft = { prompt: 'x'.repeat(20_001), time: '24:00', weekday: 3, minutes: 10_080, more: 1 };
  expect(sanitizeIntent({ kind: 'schedule.create', draft })).toEqual({
    kind: 'schedule.create',
    draft: { prompt: 'x'.repeat(20_000), minutes: 10_080 },
  });
  expect(sanitizeIntent({ kind: 'schedule.create', draft: {} })).toBeUndefined();
});

it('goes on only with an intent of the action that was asked for', () => {
  const plusIntent = { kind: 'github.import', repos: ['a/b'] };
  const state = { plusResume: 'schedule', plusIntent };
  expect(plusResumeAction(state)).toBe('schedule');
  expect(plusResumeIntent(state, 'github.import')).toBeUndefined();
  expect(plusResumeIntent({ ...state, plusResume: 'project' }, 'github.import')).toEqual(
    plusIntent,
  );
  expect(plusResumeText({ action: 'schedule' })?.en).toBe('Continue your scheduled task');
});
