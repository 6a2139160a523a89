/*
 * Checks, with real keys and real layout, that a consent counts only once the text above the
 * button has been in view to its end. One line fits the small window and is accepted at the first
 * Enter; forty lines don't, and that Enter gives no consent.
 */
import { render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../theme/base.css';
import { ConsentButton } from './ConsentButton.tsx';
import { Dialog } from './Dialog.tsx';

beforeEach(async () => {
  // Small enough that forty lines have to scroll.
  await page.viewport(320, 480);
  return () => page.viewport(1280, 800);
});

it.each([
  ['at once where all is in view', 1, 1],
  ['after the end of what stands below', 40, 0],
])('takes a consent %s', async (_, lines, consents) => {
  const onConsent = vi.fn();
  render(
    <Dialog
      title="Full access"
      onClose={() => {}}
      footer={<ConsentButton onClick={onConsent}>Got it</ConsentButton>}
    >
      {Array.from({ length: lines }, (__, line) => (
        <p key={line}>The agent may do this</p>
      ))}
    </Dialog>,
  );
  const button = screen.getByRole('button', { name: 'Got it' });
  // By keys, as nobody waits for.
  await userEvent.keyboard('{Enter}');
  expect(onConsent).toHaveBeenCalledTimes(consents);
  if (consents > 0) return;

  expect(button.ariaDisabled).toBe('true');
  // Presses Enter again until one counts. The loop stops at the first consent.
  await waitFor(async () => {
    await userEvent.keyboard('{Enter}');
    expect(onConsent).toHaveBeenCalledOnce();
  });
  const text = document.querySelector('.sheet-bd')!;
  // The test never scrolls by itself, yet the text must now stand within 10 pixels of its end.
  expect(text.scrollTop + text.clientHeight).toBeGreaterThan(text.scrollHeight - 10);
});
