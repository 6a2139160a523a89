import { render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../theme/base.css';
import { Dialog } from './Dialog.tsx';

const onPress = vi.fn();
beforeEach(() => void onPress.mockClear());

/** A message, and a dialog that comes and goes by itself. */
function Page({ content }: { content?: ReactNode }) {
  return (
    <>
      <textarea aria-label="Message" />
      {content && (
        <Dialog title="Used up" byItself onClose={() => undefined}>
          {content}
        </Dialog>
      )}
    </>
  );
}
const otherModel = <button onClick={onPress}>Other model</button>;
/** Typed faster, keys are still meant for what stood there before. */
const oncePaused = { interval: 700 };
const message = () => screen.getByLabelText<HTMLTextAreaElement>('Message');

it('stands beside a text that is being written, and takes the focus once the field is left', async () => {
  const { rerender } = render(<Page />);
  message().focus();
  await userEvent.keyboard('Listen on');
  rerender(<Page content={otherModel} />);
  await userEvent.keyboard(' port 3000{Enter}');
  expect([message().value, onPress.mock.calls.length]).toEqual(['Listen on port 3000\n', 0]);

  const dialog = screen.getByRole('dialog', { name: 'Used up' });
  expect(dialog.matches(':modal')).toBe(false);
  await userEvent.tab();
  await expect.poll(() => dialog.matches(':modal')).toBe(true);
  expect(dialog.contains(document.activeElement)).toBe(true);
});

it('goes on with whoever turns to it from a text, and then gives that the focus back', async () => {
  const { rerender } = render(<Page />);
  message().focus();
  await userEvent.keyboard('Half a');
  rerender(
    <Page
      content={
        <>
          <button>First</button>
          {otherModel}
        </>
      }
    />,
  );
  const dialog = screen.getByRole('dialog', { name: 'Used up' });
  const button = screen.getByRole('button', { name: 'Other model' });
  await expect
    .poll(async () => {
      await userEvent.click(button);
      return onPress.mock.calls.length;
    }, oncePaused)
    .toBe(1);
  await expect.poll(() => dialog.matches(':modal')).toBe(true);
  expect(document.activeElement).toBe(button);
  await userEvent.keyboard('{Enter}');
  expect(onPress).toHaveBeenCalledTimes(2);

  rerender(<Page />);
  expect(document.activeElement).toBe(message());
});

it('takes no press that was on its way when it came', async () => {
  render(<Page content={otherModel} />);
  const button = screen.getByRole('button', { name: 'Other model' });
  button.focus();
  await userEvent.keyboard('{Enter}');
  expect(onPress).not.toHaveBeenCalled();
  await expect
    .poll(async () => {
      await userEvent.keyboard(' ');
      return onPress.mock.calls.length;
    }, oncePaused)
    .toBeGreaterThan(0);
});

it('lets the rest of a half-typed key land nowhere when it goes', async () => {
  const { rerender } = render(<Page />);
  message().focus();
  rerender(<Page content={<input aria-label="Key" />} />);
  await expect.poll(() => document.activeElement).toBe(screen.getByLabelText('Key'));
  await expect
    .poll(async () => {
      await userEvent.keyboard('s');
      return screen.getByLabelText<HTMLInputElement>('Key').value;
    }, oncePaused)
    .not.toBe('');
  rerender(<Page />);
  await userEvent.keyboard('ecret');
  expect(message().value).toBe('');
});
