import { expect, it } from 'vitest';
import { firstLineSummary } from './firstLineSummary.ts';

it.each([
  { text: '\n npm test \n', summary: 'npm test' },
  { text: 'npm test\nnpm run build', summary: 'npm test …' },
  { text: `echo ${'x'.repeat(5_000)}\nls`, summary: `echo ${'x'.repeat(154)}…` },
])('tells in one line what a command begins with: $summary', ({ text, summary }) => {
  expect(firstLineSummary(text)).toBe(summary);
});
