import { ZhEnError } from '@qd/core/api/errors.ts';
import { beforeEach, expect, it } from 'vitest';
import { initI18n } from '../text/language.ts';
import { errorMessage, failureText } from './errorMessage.ts';

beforeEach(() => initI18n({ initial: 'en' }));

it.each([
  { error: new Error('disk full'), text: 'disk full' },
  { error: new ZhEnError({ zh: '超时', en: 'Timed out' }), text: 'Timed out' },
  { error: { code: 'RATE_LIMITED', message: 'slow down' }, text: 'slow down' },
  { error: { code: 'RATE_LIMITED' }, text: '操作太频繁，请稍后再试' },
  { error: { code: 'constructor' }, text: '[object Object]' },
  { error: 'plain', text: 'plain' },
])('reads "$text"', ({ error, text }) => {
  expect(errorMessage(error)).toBe(text);
});

it('words a failure that says nothing of itself', () => {
  expect(failureText(new Error(''))).toBe('Something went wrong. Try again later.');
  expect(failureText(undefined)).toBe('Something went wrong. Try again later.');
});
