/*
 * Drives the page-wide language through its start, its changes and its subscribers, first directly
 * and then through a component that uses useT. The language is module state, which outlives a
 * test.
 */
import type { TextValues } from '@qd/core/text.ts';
import { act, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { currentLang, initI18n, setLanguage, subscribeLanguage, translate } from './language.ts';
import { useT, type Translate } from './useT.ts';

const texts = {
  count: { zh: '{n} 个', en: ({ n }: TextValues) => (n === 1 ? 'one' : `${n} items`) },
};

beforeEach(() => {
  // Puts every test back to English, whatever language the one before left.
  initI18n({ system: ['en-US'] });
});

it('follows a stored choice before the system, and tells the document', () => {
  // A stored fr is taken as a choice and beats the system, but every code except zh shows English
  // texts; xx names no language, so the system decides.
  initI18n({ initial: 'fr', system: ['zh-CN'] });
  expect([currentLang(), document.documentElement.lang]).toEqual(['en', 'en']);

  initI18n({ initial: 'xx', system: ['zh-CN'] });
  expect([currentLang(), document.documentElement.lang]).toEqual(['zh', 'zh-CN']);
});

it('stores only what the user changed, with the callback of the latest start', () => {
  const older = vi.fn();
  const store = vi.fn();
  const stopOlder = initI18n({ system: ['en'], onChange: older });
  initI18n({ system: ['en'], onChange: store });
  // The options of the later start are in place by now, so this removal leaves them alone.
  stopOlder();

  // Already the current language, so nothing is stored.
  setLanguage('en');
  setLanguage('zh');

  expect(store.mock.calls).toEqual([['zh']]);
  expect(older).not.toHaveBeenCalled();
});

it('tells every subscriber of the moment, also those removed meanwhile', () => {
  const removed = vi.fn();
  const added = vi.fn();
  subscribeLanguage(() => {
    // Runs only at the change below, when remove has its value.
    remove();
    subscribeLanguage(added);
  });
  const remove = subscribeLanguage(removed);

  setLanguage('zh');

  expect(removed).toHaveBeenCalledOnce();
  expect(added).not.toHaveBeenCalled();
});

it('redraws texts after a change, and only then gives a new function', () => {
  const seen = new Set<Translate>();
  function Count({ n }: { n: number }) {
    const t = useT();
    seen.add(t);
    return <p>{t(texts.count, { n })}</p>;
  }

  const { rerender } = render(<Count n={1} />);
  screen.getByText('one');
  rerender(<Count n={2} />);
  screen.getByText('2 items');
  expect(seen.size).toBe(1);

  act(() => setLanguage('zh'));
  screen.getByText('2 个');
  expect(seen.size).toBe(2);
  // Without values the placeholder stays.
  expect(translate(texts.count)).toBe('{n} 个');
});
