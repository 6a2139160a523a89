import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { setLanguage } from '#kit/text/language.ts';
import { buildCron, parseRepeatRule, type RepeatRule } from './repeatRule.ts';

beforeEach(() => setLanguage('en'));
afterEach(() => setLanguage('zh'));

describe('parseRepeatRule', () => {
  it.each<[cron: string, rule: Partial<RepeatRule>, back?: string]>([
    ['0 9 * * *', { repeat: 'daily', time: '09:00' }],
    ['5 7 * * 1-5', { repeat: 'weekdays', time: '07:05' }],
    ['30 18 * * 5', { repeat: 'weekly', time: '18:30', weekday: '5' }],
    ['*/15 * * * *', { repeat: 'interval', minutes: 15 }],
    ['* * * * *', { repeat: 'interval', minutes: 1 }, '*/1 * * * *'],
    ['*/60 * * * *', { repeat: 'interval', minutes: 60 }, '0 * * * *'],
    ['0 * * * *', { repeat: 'interval', minutes: 60 }],
    ['*/7 * * * *', { repeat: 'existing' }],
    ['0 9 1 * *', { repeat: 'existing' }],
    ['0 24 * * *', { repeat: 'existing' }],
    ['60 9 * * *', { repeat: 'existing' }],
    ['0 9,18 * * *', { repeat: 'existing' }],
    ['', { repeat: 'existing' }],
  ])('reads "%s", and writes the same', (cron, rule, back = cron) => {
    const parsed = parseRepeatRule(cron);
    expect(parsed).toMatchObject(rule);
    expect(buildCron(parsed, 'script')).toBe(back);
  });

  it('shows a single run by the clock of the task’s zone', () => {
    const rule = parseRepeatRule(undefined, '2026-12-26T01:00:00Z', 'Asia/Shanghai');
    expect(rule).toMatchObject({ repeat: 'once', date: '2026-12-26', time: '09:00' });
    expect(buildCron(rule, 'agent')).toBe('');
  });
});

it.each<[rule: Partial<RepeatRule>, message: string]>([
  [{ repeat: 'interval', minutes: 5 }, 'Agent tasks must run at least 15 min apart'],
  [{ repeat: 'daily', time: '24:00' }, 'Choose a valid time'],
  [{ repeat: 'weekly', weekday: '7' }, 'Choose a valid day'],
])('refuses %o', (rule, message) => {
  expect(() => buildCron({ ...parseRepeatRule(), ...rule }, 'agent')).toThrow(message);
});

it('says what is wrong in the language of the interface', () => {
  setLanguage('zh');
  const often = { ...parseRepeatRule(), repeat: 'interval', minutes: 5 } as const;
  expect(() => buildCron(often, 'agent')).toThrow('Agent 任务的运行间隔不能小于 15 分钟');
});
