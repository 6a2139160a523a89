import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { expect, it } from 'vitest';
import { systemLanguages, versionLabelOf } from './app-info.ts';

it.each([
  { test: ['en'], system: ['zh-CN', 'en'], languages: ['en'] },
  { test: [], system: ['', 'zh-CN', 'en'], languages: ['zh-CN', 'en'] },
  { system: [''], languages: ['de-DE'] },
])('takes $languages from $test, else $system, else the locale', ({ test, system, languages }) => {
  const { app } = createFakeShell();
  const own = { preferredLanguages: () => system, locale: () => 'de-DE' };
  expect(systemLanguages({ ...app, ...own }, test)).toEqual(languages);
});

it('marks a Windows build that lacks the local execution program', () => {
  expect(versionLabelOf('1.2.0', 'win32', false)).toBe('1.2.0-preview');
  expect(versionLabelOf('1.2.0', 'win32', true)).toBeUndefined();
  expect(versionLabelOf('1.2.0', 'linux', false)).toBeUndefined();
});
