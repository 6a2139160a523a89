import { expect, it } from 'vitest';
import { createExternalQuota } from './externalOpens.ts';

it('lets previews open one address a second, outside sites far fewer', () => {
  const mayOpen = createExternalQuota();
  const opened = (kind: 'preview' | 'external', timesMs: number[]) =>
    timesMs.filter((nowMs) => mayOpen('https://a.test/', kind, nowMs));

  expect(opened('preview', [0, 900, 1000, 1001])).toEqual([0, 1001]);
  expect(opened('external', [0, 2000, 3000, 6000, 9000, 12_000, 15_000, 61_000])).toEqual([
    0, 3000, 6000, 9000, 12_000, 61_000,
  ]);
  expect(mayOpen('file:///etc/passwd', 'preview', 99_000)).toBe(false);
});
