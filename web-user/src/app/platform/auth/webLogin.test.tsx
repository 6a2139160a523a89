import { afterEach, expect, it } from 'vitest';
import { webDeviceId } from './deviceId.ts';
import { loginReturnPath, webLoginErrorText } from './webLogin.ts';

const address = window.location.href;
afterEach(() => {
  window.history.replaceState(null, '', address);
});

it.each([
  { hash: '', state: null, returnPath: '/#/' },
  { hash: '#/sessions/s1?x=1', state: null, returnPath: '/#/sessions/s1?x=1' },
  { hash: '#/login', state: { usr: { from: '/sessions/s1' } }, returnPath: '/#/sessions/s1' },
  { hash: '#/login', state: { usr: { from: '/login' } }, returnPath: '/#/' },
  { hash: '#/login', state: { usr: null }, returnPath: '/#/' },
])('a sign-in on "$hash" returns to $returnPath', ({ hash, state, returnPath }) => {
  window.history.replaceState(state, '', hash || window.location.pathname);
  expect(loginReturnPath()).toBe(returnPath);
});

it.each([
  { code: 'access_denied', provider: 'tolvenar', text: /the Tolvenar authorization/ },
  { code: 'access_denied', provider: 'google', text: /the Google authorization/ },
  { code: 'account_disabled', provider: 'tolvenar', text: /^Sign-in was not completed\. Please/ },
  { code: 'toString', provider: undefined, text: /^Sign-in was not completed\. Please/ },
])('$code at $provider reads $text', ({ code, provider, text }) => {
  expect(webLoginErrorText(code, provider).en).toMatch(text);
});

it('keeps the browser’s name', () => {
  expect(webDeviceId()).toMatch(/^web_[0-9a-f-]{36}$/);
  expect(localStorage.getItem('qd.device_id')).toBe(webDeviceId());
});
