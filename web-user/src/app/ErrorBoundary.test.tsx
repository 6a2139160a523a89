/*
 * Draws the boundary around a page that throws whatever `failure` holds, then reads the panel and
 * the logged entries. A test sets `failure` before it draws or redraws, and a changed `resetKey`
 * gives the page another try. Reloading and console.error are replaced, so entries land in
 * `logged`.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { ErrorBoundary } from './ErrorBoundary.tsx';
import { pageReloader } from './late-parts/index.ts';

let failure: unknown;
function Page() {
  if (failure) throw failure;
  return <p>Fine</p>;
}
const page = (resetKey = '/a') => (
  <ErrorBoundary resetKey={resetKey}>
    <Page />
  </ErrorBoundary>
);
const draw = () => render(page(), { onCaughtError: () => {} });

const reload = vi.fn();
let logged: string[];
beforeEach(() => {
  initI18n({ initial: 'en' });
  reload.mockClear();
  vi.spyOn(pageReloader, 'reload').mockImplementation(reload);
  logged = [];
  vi.spyOn(console, 'error').mockImplementation((entry) => logged.push(String(entry)));
});

it('offers a way on, and tries again on another page only', () => {
  failure = 'Odd\n  value';
  const { rerender } = draw();
  screen.getByRole('alert');
  expect(screen.getByText('Odd value').title).toBe('Odd\n  value');
  fireEvent.click(screen.getByRole('button', { name: 'Refresh' }));
  expect(reload).toHaveBeenCalledOnce();

  failure = undefined;
  rerender(page('/a'));
  screen.getByRole('alert');
  rerender(page('/b'));
  screen.getByText('Fine');

  failure = new Error('Broken too');
  rerender(page('/c'));
  screen.getByText('Broken too');
  // One entry for the odd value and one for the second error: redrawing the panel for the same
  // error logs nothing.
  expect(logged).toHaveLength(2);
});

it('logs where it happened, without the whole of a long message', () => {
  failure = new Error(`${'x'.repeat(400)}\nsecond line`);
  draw();
  const lines = logged[0]!.split('\n');
  expect(lines[0]).toBe(`[ErrorBoundary] ${'x'.repeat(300)}…`);
  expect(lines[1]).toBe('componentStack:');
  expect(logged[0]).toMatch(/at Page.*\nstack:\n +at /s);
  // The message also opens the error's stack, so this line stays out only because stack lines that
  // don't begin with `at` are dropped.
  expect(logged[0]).not.toContain('second line');
});
