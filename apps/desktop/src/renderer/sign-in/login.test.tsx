import type { SignInResult } from '@qd/core/ipc/records.ts';
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { getByRole, queryByRole } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { FOCUS_GUARD_MS } from './focusGuard.ts';
import { renderLogin, type LoginOptions } from './login.ts';
import { createFakeBridge } from '../testing/fakeBridge.ts';

beforeEach(() => void vi.useFakeTimers());

/** A gate whose window has just come to the front, and a host that answers when it is told. */
function openGate(options: Partial<LoginOptions> = {}) {
  const answer = Promise.withResolvers<SignInResult>();
  const bridge = createFakeBridge({ 'auth:startLogin': () => answer.promise });
  const onSignedIn = vi.fn();
  const root = document.body.appendChild(document.createElement('div'));
  const dispose = renderLogin(root, { bridge, onSignedIn, lang: 'en', ...options });
  window.dispatchEvent(new Event('focus'));

  async function click(name: string) {
    getByRole(root, 'button', { name }).click();
    await settlePromises();
  }
  async function end(result: SignInResult) {
    answer.resolve(result);
    await settlePromises();
  }
  const status = () => getByRole(root, 'status').textContent;
  return { root, bridge, onSignedIn, dispose, click, end, status };
}

it('takes no click that was meant for another program', async () => {
  const { bridge, click } = openGate();
  await vi.advanceTimersByTimeAsync(FOCUS_GUARD_MS - 1);
  await click('Continue with Tolvenar');
  expect(bridge.calls).toEqual([]);

  await vi.advanceTimersByTimeAsync(1);
  await click('Continue with Tolvenar');
  expect(bridge.calls).toEqual([['auth:startLogin', {}]]);
});

it('waits for the browser, and can be cancelled meanwhile', async () => {
  window.focus();
  const { root, bridge, click, end, status } = openGate({ notice: 'Removed.' });
  await vi.advanceTimersByTimeAsync(FOCUS_GUARD_MS);
  expect(status()).toBe('Removed.');
  expect(queryByRole(root, 'button', { name: 'Cancel' })).toBeNull();

  await click('Continue with Tolvenar');
  expect(getByRole(root, 'button', { name: 'Signing in in your browser…' })).toHaveProperty(
    'disabled',
    true,
  );
  expect(status()).toBe('');
  await click('Cancel');
  expect(bridge.callsOf('auth:cancelLogin')).toHaveLength(1);

  await end({ ok: false, reason: 'cancelled' });
  expect(status()).toBe('Sign-in cancelled');
  expect(document.activeElement).toBe(getByRole(root, 'button', { name: /^Continue/ }));
  expect(queryByRole(root, 'button', { name: 'Cancel' })).toBeNull();
});

it.each<[SignInResult, string]>([
  [{ ok: false, reason: 'denied' }, '你在浏览器里拒绝了授权'],
  [{ ok: false, reason: 'error', message: '无法打开系统浏览器' }, '无法打开系统浏览器'],
  [{ ok: false, reason: 'error', message: '' }, '登录失败，请重试'],
])('says of %j: %s', async (result, text) => {
  const { click, end, status, onSignedIn } = openGate({ lang: 'zh' });
  await vi.advanceTimersByTimeAsync(FOCUS_GUARD_MS);
  await click('使用 Tolvenar 账号继续');
  await end(result);
  expect(status()).toBe(text);
  expect(onSignedIn).not.toHaveBeenCalled();
});

it('hands over once signed in, unless it is gone', async () => {
  const [open, gone] = [openGate(), openGate()];
  await vi.advanceTimersByTimeAsync(FOCUS_GUARD_MS);
  for (const gate of [open, gone]) await gate.click('Continue with Tolvenar');
  gone.dispose();
  for (const gate of [open, gone]) await gate.end({ ok: true, userId: 'u1' });

  expect(open.onSignedIn).toHaveBeenCalledOnce();
  expect(gone.onSignedIn).not.toHaveBeenCalled();
  expect(gone.root.childElementCount).toBe(0);
});

it('opens the small print outside the window', () => {
  const legalLinks = { terms: 'https://example.test/terms', privacy: 'https://example.test/p' };
  const { root, bridge } = openGate({ legalLinks });
  getByRole(root, 'link', { name: 'Terms' }).click();
  expect(bridge.calls).toEqual([['shell:openExternal', { url: legalLinks.terms }]]);
});
