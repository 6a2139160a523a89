import type { ConsoleMessage } from '@qd/shell/page.ts';
import { fakeFrame } from '@qd/shell/testing/fakePage.ts';
import { beforeEach, expect, it } from 'vitest';
import { createRendererErrorLog } from './rendererErrors.ts';

const top = fakeFrame('app://bundle/index.html');
let lines: string[];
let nowMs: number;
let handle: (message: ConsoleMessage) => void;
beforeEach(() => {
  lines = [];
  nowMs = 0;
  handle = createRendererErrorLog(
    (line) => lines.push(line),
    () => nowMs,
  );
});

function log(message: string, fields: Partial<ConsoleMessage> = {}): void {
  handle({ level: 'error', message, frame: top, sourceUrl: 'app://bundle/a.js', ...fields });
}

it('keeps diagnostics and uncaught errors of the interface, in one line each', () => {
  log('[diag] slow\nstart', { level: 'warning' });
  log('Uncaught Error: x\n    at a\n\n    at b');
  log('[ErrorBoundary] cookie: a=1\n at c');
  expect(lines).toEqual([
    '[renderer] [diag] slow ⏎ start',
    '[renderer] Uncaught Error: x ⏎ at a ⏎ at b',
    '[renderer] [ErrorBoundary] cookie: *** ⏎ at c',
  ]);
});

it('ignores everything else', () => {
  log('Uncaught x', { level: 'warning' });
  log('[diag] x', { level: 'info' });
  log('just an error');
  log('[diag] x', { frame: fakeFrame('https://a.test/', top) });
  log('[diag] x', { frame: null });
  log('Uncaught x', { sourceUrl: 'https://a.test/script.js' });
  expect(lines).toEqual([]);
});

it('writes a long error in three pieces at most', () => {
  log(`Uncaught ${'x'.repeat(5991)}`);
  expect(lines.map((line) => line.length)).toEqual([1911, 1915, 1915]);
  expect(lines[1]).toMatch(/^\[renderer\] \(2\) x/);
});

it('stops after 50 errors for the rest of the run', () => {
  for (let minute = 0; minute < 6; minute += 1) {
    for (let count = 0; count < 10; count += 1) log('Uncaught x');
    nowMs += 60_000;
  }
  expect(lines).toHaveLength(51);
  expect(lines.at(-1)).toBe('[renderer] 本次运行已记满 50 条渲染错误，之后的不再记录');
});
