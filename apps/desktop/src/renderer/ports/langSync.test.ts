/*
 * Checks which language the host is told, and how often: from the stored choice, from the system
 * when storage gives none, and from what the interface stores later. The fake bridge records the
 * calls, so a repeated message would show up. Fake timers stand in for the wait on slow storage.
 */
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { createLangSync } from './langSync.ts';
import { createFakeBridge } from '../testing/fakeBridge.ts';

beforeEach(() => void vi.useFakeTimers());

it.each([
  { stored: 'en', lang: 'en', why: 'the choice goes before the system' },
  { stored: 'ja', lang: 'en', why: 'a language of earlier versions is English now' },
  { stored: 'zh', lang: 'zh', why: 'the same as the system’s' },
  { stored: 'xx', lang: 'zh', why: 'no language' },
  { stored: undefined, lang: 'zh', why: 'nothing chosen' },
])('tells the host "$lang" once for a stored $stored: $why', async ({ stored, lang }) => {
  const bridge = createFakeBridge();
  const sync = createLangSync(bridge, ['zh-CN']);
  // `start` tries to tell the host twice, after reading the choice and at its end; the single
  // recorded call shows that the repeat is held back.
  await sync.start(createFakeStorage({ prefs: { 'qd.lang': stored } }));

  expect(sync.current()).toBe(lang);
  expect(bridge.calls).toEqual([['app:setLanguage', { lang }]]);
});

it('goes on in the system’s language when the storage doesn’t answer', async () => {
  const bridge = createFakeBridge();
  const sync = createLangSync(bridge, ['zh-CN']);
  // This read never settles, so only the timeout can end `start`.
  const started = sync.start({ ...createFakeStorage(), get: () => new Promise(() => {}) });

  // Matches the read timeout of 500 ms; with less, `started` would stay pending.
  await vi.advanceTimersByTimeAsync(500);
  await started;
  expect(bridge.calls).toEqual([['app:setLanguage', { lang: 'zh' }]]);
});

it('prefers the choice that was made while the stored one was read', async () => {
  const bridge = createFakeBridge();
  const sync = createLangSync(bridge, ['zh-CN']);
  const stored = Promise.withResolvers<unknown>();
  const started = sync.start({ ...createFakeStorage(), get: () => stored.promise });

  // Falls between the start of the read and its answer, so the late `zh` must not overwrite it.
  await sync.wrapStorage(createFakeStorage()).set('prefs', 'qd.lang', 'en');
  stored.resolve('zh');
  await started;
  expect(bridge.calls).toEqual([['app:setLanguage', { lang: 'en' }]]);
  // The timeout of the read must be cleared once storage has answered.
  expect(vi.getTimerCount()).toBe(0);
});

it('follows the interface through its storage, and tells again what the host missed', async () => {
  // The host refuses the first message and accepts later ones.
  let isDown = true;
  const bridge = createFakeBridge({
    'app:setLanguage'() {
      if (isDown) throw new Error('no window');
    },
  });
  const log = vi.fn();
  const sync = createLangSync(bridge, ['zh-CN'], log);
  const storage = createFakeStorage();
  const wrapped = sync.wrapStorage(storage);

  await wrapped.set('prefs', 'qd.lang', 'en');
  // The same key in another namespace is no choice of language, so it must not reach the host.
  await wrapped.set('drafts', 'qd.lang', 'zh');
  // Lets the failure arrive, which makes the sync forget that it had sent `en`.
  await settlePromises();
  isDown = false;
  await wrapped.set('prefs', 'qd.lang', 'en');

  // The fake records refused calls too: the first `en` failed, and storing the same value again
  // sent the second.
  expect(bridge.callsOf('app:setLanguage')).toEqual([{ lang: 'en' }, { lang: 'en' }]);
  expect(log.mock.calls).toEqual([['[desktop] app:setLanguage 失败：no window']]);
  // The choice is stored even though the host missed it.
  expect(storage.dump('prefs')).toEqual({ 'qd.lang': 'en' });
  expect(await wrapped.isPersistent()).toBe(true);
});
