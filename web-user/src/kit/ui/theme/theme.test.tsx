import { expect, it, vi } from 'vitest';
import { applyTheme } from './applyTheme.ts';
import { markScrollActivity } from './scrollActivity.ts';

/** A system whose colour scheme can be switched. */
function fakeSystem() {
  const query = Object.assign(new EventTarget(), { matches: false });
  vi.stubGlobal('matchMedia', () => query);
  return (dark: boolean) => {
    query.matches = dark;
    query.dispatchEvent(new Event('change'));
  };
}

const themeOf = (el: HTMLElement) => Object.fromEntries(Object.entries(el.dataset));

it('follows the system until a scheme is chosen', () => {
  const setDark = fakeSystem();
  const el = document.createElement('div');
  const auto = { palette: 'sand', themePreference: 'auto' };

  applyTheme({ el, family: 'sand', scheme: 'system' });
  expect(themeOf(el)).toEqual({ ...auto, theme: 'light' });
  setDark(true);
  expect(themeOf(el)).toEqual({ ...auto, theme: 'dark' });

  applyTheme({ el, family: 'iris', scheme: 'light' });
  setDark(false);
  setDark(true);
  expect(themeOf(el)).toEqual({ palette: 'iris', themePreference: 'light', theme: 'light' });

  applyTheme({ el, scheme: 'dark' });
  expect(themeOf(el)).toEqual({ theme: 'dark' });
  applyTheme({ el });
  expect(themeOf(el)).toEqual({});
});

it('marks what scrolls until it has been still for a while', () => {
  vi.useFakeTimers();
  const list = document.createElement('div');
  document.body.append(list);
  const undo = markScrollActivity();
  const scroll = () => list.dispatchEvent(new Event('scroll'));

  scroll();
  vi.advanceTimersByTime(799);
  scroll();
  vi.advanceTimersByTime(799);
  expect(list.dataset.scrollActive).toBe('');
  vi.advanceTimersByTime(1);
  expect(list.dataset.scrollActive).toBeUndefined();

  undo();
  scroll();
  expect(list.dataset.scrollActive).toBeUndefined();
  vi.useRealTimers();
  list.remove();
});
