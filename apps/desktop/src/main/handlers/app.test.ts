/*
 * Checks how often a page may change the system preferences, with fake timers so that the interval
 * passes without a wait. The handlers get fakes for their other needs, and the mocked `set` shows
 * which changes went through.
 */
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { createFixedTokenAuth } from '../auth/fixedTokenAuth.ts';
import { fakeLocalServices } from '../testing/fakeLocalServices.ts';
import { appHandlers } from './app.ts';

const set = vi.fn<Parameters<typeof appHandlers>[0]['systemPrefs']['set']>();

beforeEach(() => {
  vi.useFakeTimers();
  set.mockReset();
});

it('lets a page change preferences no faster than a user would', async () => {
  const { app, system } = createFakeShell();
  const { 'app:setSystemPrefs': setPrefs } = appHandlers({
    ...fakeLocalServices(),
    app,
    system,
    auth: createFixedTokenAuth('token', () => {}),
    authReady: Promise.resolve(),
    deviceId: { get: async () => 'id', reset: async () => 'id' },
    systemPrefs: { get: vi.fn<() => never>(), set },
    quitGuard: { reply() {} },
    site: undefined,
    features: { previewViews: true },
    helperBundled: true,
  });
  const change = async () => setPrefs({ keepInMenuBar: false });

  await change();
  // A change 299 ms after the last one is refused, and one at 300 ms goes through. The refused try
  // doesn't start the interval anew, or the last change would fail as well.
  vi.advanceTimersByTime(299);
  await expect(change()).rejects.toThrow('操作太频繁，请稍后再试');
  vi.advanceTimersByTime(1);
  await change();
  expect(set).toHaveBeenCalledTimes(2);
});
