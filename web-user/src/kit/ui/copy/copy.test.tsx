/*
 * Checks the two kinds of copy buttons, the one with its own state and the ones served by a
 * listener on their list. Both use a writer made for the test and fake timers, so that the moment
 * of the reset can be checked to the millisecond.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '../../text/language.ts';
import { CopyButton } from './CopyButton.tsx';
import {
  DelegatedCopyButton,
  useDelegatedCopy,
  type DelegatedCopyOptions,
} from './delegatedCopy.tsx';

beforeEach(() => {
  initI18n({ initial: 'en' });
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

/**
 * The async form also lets promises settle between the timers, and `act` has the new state drawn.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

async function click(button: HTMLElement) {
  fireEvent.click(button);
  // Copying ends in a promise, so the result shows only after this.
  await wait(0);
}

it('says for a moment how copying went, counted from the last time', async () => {
  const copy = vi.fn().mockResolvedValue(undefined);
  render(<CopyButton text="npm test" copy={copy} label="Copy command" />);
  const button = screen.getByRole('button', { name: 'Copy command' });

  await click(button);
  expect(copy).toHaveBeenCalledWith('npm test');
  expect(button.ariaLabel).toBe('Copied');
  await wait(1000);
  await click(button);
  // The second click came at 1000 ms and starts the 1500 ms again, so the reset is due at 2500. At
  // 2499 the result still stands, though the first click's time ran out at 1500.
  await wait(1499);
  expect(button.dataset.state).toBe('done');
  await wait(1);
  expect(button.ariaLabel).toBe('Copy command');

  copy.mockRejectedValue(new Error('refused'));
  await click(button);
  expect(button.dataset).toMatchObject({ state: 'failed', tip: 'Couldn’t copy. Try again' });
});

it('serves the copy buttons of a list from one listener', async () => {
  const copied: string[] = [];
  const options: DelegatedCopyOptions = {
    // The third paragraph has no text, so its button gives undefined and the click is ignored.
    text: (button) => button.parentElement?.dataset.text,
    copy: (text) => copied.push(text),
  };
  function List() {
    const list = useRef<HTMLDivElement>(null);
    useDelegatedCopy(list, options);
    return (
      <div ref={list}>
        <p data-text="one">
          <DelegatedCopyButton label="First" />
        </p>
        <p data-text="two">
          <DelegatedCopyButton label="Second" disabled />
        </p>
        <p>
          <DelegatedCopyButton label="Third" />
        </p>
      </div>
    );
  }
  const { unmount } = render(<List />);
  const buttons = screen.getAllByRole('button');
  for (const button of buttons) await click(button);
  expect(copied).toEqual(['one']);
  expect(buttons.map((button) => button.ariaLabel)).toEqual(['Copied', 'Second', 'Third']);
  await wait(1500);
  expect(buttons[0]?.ariaLabel).toBe('First');

  // Unmounted while its result still shows. React no longer touches the removed button, so its
  // name and classes come back only if the listener's cleanup resets them.
  await click(buttons[0]!);
  unmount();
  expect(buttons[0]).toMatchObject({ ariaLabel: 'First', className: 'qd-ib qd-cpb' });
});
