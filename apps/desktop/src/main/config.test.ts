/*
 * Checks how environment variables become the settings of a test run, and when there are none. The
 * cases share one full environment and override single entries, so a failure points at one
 * variable.
 */
import { expect, it } from 'vitest';
import { testMode } from './config.ts';

const env = {
  QD_FIDELITY_URL: 'http://localhost:5173/test.html',
  QD_FIDELITY_SIZE: '1280x820',
  QD_FIDELITY_TOKEN: 'header.payload.signature',
  QD_FIDELITY_HELPER: 'mock',
  QD_FIDELITY_LANGS: ' en-US, zh-CN ,',
};

it('reads the test mode of a development run', () => {
  expect(testMode(false, env)).toEqual({
    url: 'http://localhost:5173/test.html',
    size: { width: 1280, height: 820 },
    token: 'header.payload.signature',
    helperMock: true,
    languages: ['en-US', 'zh-CN'],
  });
});

it('has no test mode in a packaged app or without a page', () => {
  expect(testMode(true, env)).toBeNull();
  expect(testMode(false, { ...env, QD_FIDELITY_URL: '' })).toBeNull();
});

// The pattern is anchored at both ends, so a near miss gives no size instead of 1280x820 cut from
// "1280x820x2".
it.each(['1280 x 820', '1280x820x2', '1280'])('ignores the size "%s"', (size) => {
  expect(testMode(false, { ...env, QD_FIDELITY_SIZE: size })?.size).toBeUndefined();
});
