import { act, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { setLanguage } from '#kit/text/language.ts';
import '#kit/ui/theme/base.css';
import './greeting.css';
import { GreetingHeading } from './GreetingHeading.tsx';
import { greetingMemory } from './greetingMemory.ts';
import { useGreeting } from './useGreeting.ts';

const settled = () => act(() => new Promise<void>((resolve) => setTimeout(resolve, 50)));

beforeEach(() => setLanguage('en'));
afterEach(() => page.viewport(1280, 800));

it.each([
  { why: 'has room', viewport: 1280, width: 600, text: 'Where shall we start today?' },
  { why: 'needs more than its line', viewport: 1280, width: 250, text: 'What’s next?' },
  {
    why: 'fits on two lines of a phone',
    viewport: 390,
    width: 250,
    text: 'Where shall we start today?',
  },
  { why: 'needs a third line of a phone', viewport: 390, width: 150, text: 'What’s next?' },
])('shows $text when the greeting $why, and stays with it', async ({ viewport, width, text }) => {
  await page.viewport(viewport, 800);
  render(
    <div className="nt-hero" style={{ width, padding: 0 }}>
      <GreetingHeading selection={{ id: 'general.05', scope: '', projectId: null }} />
    </div>,
  );
  const heading = screen.getByRole('heading');
  const seen: unknown[] = [];
  const observer = new MutationObserver(() => seen.push(heading.textContent));
  observer.observe(heading, { characterData: true, subtree: true });
  await settled();
  expect([heading.textContent, seen]).toEqual([text, []]);
  observer.disconnect();
});

it('greets anew after half an hour elsewhere, unless the user is writing', () => {
  vi.useFakeTimers();
  const hidden = vi.spyOn(document, 'hidden', 'get');
  const select = vi.spyOn(greetingMemory, 'select');
  const context = { scope: 's', projectId: null, hasHistory: true, tasks: [] };
  function Page({ busy = false }) {
    return <GreetingHeading selection={useGreeting({ ...context, isWriting: () => busy })} />;
  }
  const lookAway = (minutes: number) =>
    act(() => {
      for (const isHidden of [true, false]) {
        hidden.mockReturnValue(isHidden);
        document.dispatchEvent(new Event('visibilitychange'));
        if (isHidden) vi.advanceTimersByTime(minutes * 60_000);
      }
    });
  const shown = () => screen.getByRole('heading').dataset.greetingId;

  const { rerender } = render(<Page />);
  const first = shown();
  lookAway(29);
  expect(shown()).toBe(first);
  lookAway(30);
  const second = shown();
  expect(second).not.toBe(first);
  rerender(<Page busy />);
  lookAway(60);
  expect(shown()).toBe(second);
  expect(select.mock.calls.filter(([, options]) => options?.force)).toHaveLength(1);
  vi.useRealTimers();
});
