import { afterEach, expect, it, vi } from 'vitest';
import { initMainLang, onMainLangChange, setMainLang, tr } from './i18n.ts';

const text = { zh: '打开 {name}', en: 'Open {name}' };

afterEach(() => setMainLang('zh'));

it('speaks Chinese until the system’s language is known', () => {
  expect(tr(text, { name: 'A' })).toBe('打开 A');
  initMainLang(['en-US', 'zh-CN']);
  expect(tr(text, { name: 'A' })).toBe('Open A');
});

it('tells of a change once, also to those after a listener that leaves', () => {
  const stay = vi.fn();
  const leave = onMainLangChange(() => leave());
  const removeStay = onMainLangChange(stay);

  setMainLang('zh');
  setMainLang('en');
  setMainLang('en');
  removeStay();

  expect(stay.mock.calls).toEqual([['en']]);
});
