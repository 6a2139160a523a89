import { beforeEach, expect, it, vi } from 'vitest';
import { rateLimited } from './limiter.ts';

let lines: string[];
let log: (message: string) => void;
beforeEach(() => {
  vi.useFakeTimers({ now: 30_000 });
  lines = [];
  log = rateLimited((message) => lines.push(message), '崩溃与异常', 20, 200);
});

function logTimes(count: number): number {
  lines = [];
  for (let index = 0; index < count; index += 1) log('[crash] x');
  return lines.filter((line) => line === '[crash] x').length;
}

it('lets 20 lines a minute pass, then tells how many it dropped', () => {
  expect(logTimes(25)).toBe(20);
  vi.advanceTimersByTime(59_999);
  expect(logTimes(1)).toBe(0);
  vi.advanceTimersByTime(1);
  logTimes(1);
  expect(lines).toEqual(['[log] 上一分钟另有 6 条崩溃与异常未记录（限流）', '[crash] x']);
});

it('stops at 200 lines until the hour is over', () => {
  for (let minute = 0; minute < 10; minute += 1) {
    expect(logTimes(20)).toBe(20);
    vi.advanceTimersByTime(60_000);
  }
  expect(lines.at(-1)).toBe('[log] 这一小时已记满 200 条崩溃与异常，下一小时再记');
  expect(logTimes(5)).toBe(0);

  vi.advanceTimersByTime(50 * 60_000);
  expect(logTimes(5)).toBe(5);
  expect(lines).toHaveLength(5);
});
