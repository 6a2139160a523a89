import type { RunHeadRow as Row } from '@qd/core/timeline/rows.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { RunFoldContext } from './rowContexts.ts';
import { RunHeadRow } from './RunHeadRow.tsx';

beforeEach(() => {
  initI18n({ initial: 'en' });
  vi.useFakeTimers({ now: Date.parse('2026-01-01T00:01:00Z') });
  return () => vi.useRealTimers();
});

const toggle = vi.fn();
const show = (fields: Partial<Row>) => (
  <RunFoldContext value={{ isOpen: () => true, toggle }}>
    <RunHeadRow
      row={{
        key: 'h',
        kind: 'runHead',
        turnId: '1',
        runId: 'run',
        startedAt: '2026-01-01T00:00:00Z',
        process: ['t'],
        approvals: [],
        ...fields,
      }}
    />
  </RunFoldContext>
);

it('counts the time while the agent works, and stops while it waits for the user', () => {
  const { rerender } = render(show({}));
  const header = screen.getByRole('button');
  expect(header.textContent).toBe('Working for 1m 0s');
  act(() => void vi.advanceTimersByTime(5000));
  expect(header.textContent).toBe('Working for 1m 5s');

  rerender(show({ approvals: [{ at: '2026-01-01T00:01:05Z', resolved: false }] }));
  act(() => void vi.advanceTimersByTime(5000));
  expect(header.textContent).toBe('Waiting for you · Worked for 1m 5s');

  rerender(show({ end: 'stop', endedAt: '2026-01-01T00:00:30Z' }));
  expect(header.textContent).toBe('Stopped · Worked for 30s');
  fireEvent.click(header);
  expect(toggle).toHaveBeenCalledOnce();
});

it('says that the agent thinks before the first step, and nothing of a run without any', () => {
  const { container, rerender } = render(show({ process: [] }));
  expect(screen.getByRole('status').textContent).toBe('Thinking');
  rerender(show({ process: [], end: 'done' }));
  expect(container.innerHTML).toBe('');
});

it('leaves the focus to the chat while its steps have to stay in view', async () => {
  vi.useRealTimers();
  render(
    <main tabIndex={-1}>
      {show({ approvals: [{ at: '2026-01-01T00:01:05Z', resolved: false }] })}
    </main>,
  );
  await userEvent.click(screen.getByText(/^Waiting for you/), { force: true });
  expect(document.activeElement).toBe(screen.getByRole('main'));
});
