/*
 * Drives the review card as a user would, through labels, clicks and keys, with a fake app around
 * it. The tests cover the way through the three steps, what Escape closes first, and what was
 * typed surviving a card that is closed and opened again.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { EnvReviewCard } from './EnvReviewCard.tsx';
import type { EnvReviewForm } from './envRows.ts';

/**
 * One row of each kind: a stored value, a missing one, and a suggestion that nobody has touched.
 */
const FORM: EnvReviewForm = {
  ...{ setup: 'npm ci', start: '' },
  secrets: [
    { id: 'a', key: 'STORED', value: '', saved: true, secretId: 's1' },
    { id: 'b', key: 'TOKEN', value: '', saved: false, needs: true },
  ],
  vars: [{ id: 'c', key: 'CURRENCY', value: 'EUR', saved: false, prefilled: true }],
};

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
/**
 * “Next” is both the arrow in the header and the button in the footer. The footer comes later in
 * the document, so the last match is the one wanted.
 */
const primary = (name: string) =>
  screen.getAllByRole<HTMLButtonElement>('button', { name }).at(-1)!;
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });

beforeEach(() => initI18n({ initial: 'en' }));

/**
 * Both drawings share one app, so whatever outlives the first card must be kept there and not in
 * the card's own state.
 */
function openCard() {
  const onClose = vi.fn();
  const onFinish = vi.fn(async () => true);
  const { app } = startFakeSessionApp();
  const draw = (initial: EnvReviewForm) => (
    <AppServicesProvider value={app}>
      <EnvReviewCard projectId="p1" initial={initial} attn onClose={onClose} onFinish={onFinish} />
    </AppServicesProvider>
  );
  const { unmount } = render(draw(FORM));
  function reopen(initial: EnvReviewForm): void {
    unmount();
    render(draw(initial));
  }
  return { onClose, onFinish, reopen };
}

it('lets nobody past a missing value but by skipping, and hands on all that was typed', () => {
  const { onFinish } = openCard();
  fireEvent.click(primary('Next'));
  // STORED comes first but lacks nothing, so the focus passes it by.
  expect(document.activeElement).toBe(screen.getByLabelText('Value of TOKEN'));
  expect(primary('Next').disabled).toBe(true);
  fireEvent.click(button('Skip'));
  // No variable is missing a value here, so the focus falls to the prefilled one.
  expect(document.activeElement).toBe(screen.getByLabelText('Value of CURRENCY'));

  fireEvent.click(button('Add variable'));
  fireEvent.change(screen.getAllByLabelText('Variable name').at(-1)!, {
    target: { value: '2ND_PORT' },
  });
  type('Value of 2ND_PORT', '5174');
  expect(screen.getByRole('alert').textContent).toMatch(/can’t start with a digit/);
  expect(button('Finish review').disabled).toBe(true);
  // Taking the row out also lifts the block on finishing, as names are checked only in the rows
  // that remain.
  fireEvent.click(button('Remove 2ND_PORT'));

  fireEvent.click(button('Previous'));
  type('Value of TOKEN', 's3cret');
  // The typed secret must not appear in the markup, not even in an attribute.
  expect(document.body.innerHTML).not.toContain('s3cret');
  fireEvent.click(primary('Next'));
  fireEvent.click(button('Finish review'));
  // The mock is declared without parameters, so its calls are typed as empty and need the cast.
  const [form, skipped] = onFinish.mock.calls[0] as unknown as [EnvReviewForm, boolean[]];
  // The empty object accepts any first secret, but the lengths of the arrays must match, so this
  // also proves that 2ND_PORT is gone.
  expect(form).toMatchObject({ ...FORM, secrets: [{}, { key: 'TOKEN', value: 's3cret' }] });
  // How a step was left last counts.
  expect(skipped).toEqual([false, false, false]);
});

it('closes the open script with Escape before itself, and keeps the key to itself', () => {
  const { onClose } = openCard();
  fireEvent.click(button('Edit Setup script'));
  const editor = screen.getByRole('textbox', { name: 'Setup script' });
  expect(document.activeElement).toBe(editor);
  // fireEvent returns false when a handler has prevented the default, which shows that the card
  // took the key.
  expect(fireEvent.keyDown(editor, { key: 'Escape' })).toBe(false);
  expect(onClose).not.toHaveBeenCalled();
  expect(document.activeElement).toBe(button('Edit Setup script'));
  fireEvent.keyDown(button('Edit Setup script'), { key: 'Escape' });
  expect(onClose).toHaveBeenCalledTimes(1);
});

it('finds again what was typed, beside what the project needs by now', () => {
  const { reopen } = openCard();
  fireEvent.click(primary('Next'));
  type('Value of TOKEN', 's3cret');
  const other = { id: 'd', key: 'DSN', value: '', saved: false, needs: true };
  // The project now needs DSN as well: the draft must fill TOKEN again without hiding the new row.
  reopen({ ...FORM, secrets: [...FORM.secrets, other] });
  fireEvent.click(primary('Next'));
  const valueOf = (label: string) => screen.getByLabelText<HTMLInputElement>(label).value;
  expect([valueOf('Value of TOKEN'), valueOf('Value of DSN')]).toEqual(['s3cret', '']);
});
