import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { pageReloader } from './chunkReload.ts';
import { ErrorBoundary } from './ErrorBoundary.tsx';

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
  sessionStorage.clear();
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
  expect(logged).toHaveLength(2);
});

it('logs where it happened, without the whole of a long message', () => {
  failure = new Error(`${'x'.repeat(400)}\nsecond line`);
  draw();
  const lines = logged[0]!.split('\n');
  expect(lines[0]).toBe(`[ErrorBoundary] ${'x'.repeat(300)}…`);
  expect(lines[1]).toBe('componentStack:');
  expect(logged[0]).toMatch(/at Page.*\nstack:\n +at /s);
  expect(logged[0]).not.toContain('second line');
});

it.each(['importing a module script FAILED.', 'Unable to preload CSS for /assets/Select-1.css'])(
  'reloads once for what is gone, then says so: %s',
  (message) => {
    failure = Object.assign(new Error(message), { name: 'TypeError' });
    const { container, unmount } = draw();
    expect([reload.mock.calls.length, container.innerHTML]).toEqual([1, '']);
    unmount();

    draw();
    screen.getByText('This page needs a refresh');
    expect(reload).toHaveBeenCalledOnce();
  },
);
