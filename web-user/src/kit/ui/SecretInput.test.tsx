import { fireEvent, render, screen } from '@testing-library/react';
import { createRef, type FormEvent } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { initI18n } from '../text/language.ts';
import { Dialog } from './dialog/Dialog.tsx';
import { SecretInput, type SecretField } from './SecretInput.tsx';
import './theme/base.css';

beforeEach(() => initI18n({ initial: 'en' }));

const eye = { show: 'Show', hide: 'Hide' };

it('keeps a secret out of the markup, the clipboard and what fades out', async () => {
  const { unmount } = render(
    <Dialog title="Key" onClose={() => undefined}>
      <SecretInput aria-label="Key" eye={eye} />
    </Dialog>,
  );
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Key' });
  await userEvent.type(field, 'hunter2');
  const mayCopy = () => fireEvent.copy(field);
  expect(mayCopy()).toBe(false);
  fireEvent.click(screen.getByRole('button', { name: 'Show' }));
  expect(mayCopy()).toBe(true);
  expect(document.documentElement.outerHTML).not.toContain('hunter2');

  unmount();
  await Promise.resolve();
  const values = [...document.querySelectorAll('textarea')].map(({ value }) => value);
  expect(values).toEqual(['']);
});

it('hands its text out once, and is masked again', async () => {
  const secret = createRef<SecretField>();
  render(<SecretInput ref={secret} aria-label="Key" eye={eye} />);
  // The dialog of the test before may still be fading out, and a click would look for it there.
  screen.getByRole('textbox').focus();
  await userEvent.keyboard(' hunter2 ');
  fireEvent.click(screen.getByRole('button', { name: 'Show' }));
  expect([secret.current?.take(), secret.current?.take()]).toEqual(['hunter2', '']);
  expect(await screen.findByRole('button', { name: 'Show' })).toBeTruthy();
});

it('keeps the lines of a private key but for a last, empty one, and takes Enter for the end', async () => {
  const secret = createRef<SecretField>();
  const save = vi.fn((event: FormEvent) => event.preventDefault());
  const form = (isReady: boolean) => (
    <form onSubmit={save}>
      <SecretInput ref={secret} aria-label="Key" />
      <button type="submit" disabled={!isReady} />
    </form>
  );
  const { rerender } = render(form(false));
  const key = '-----BEGIN PRIVATE KEY-----\nQw==\n-----END PRIVATE KEY-----';
  const field = screen.getByRole('textbox');
  field.focus();
  // As pasting does it.
  document.execCommand('insertText', false, `${key}\n`);
  await userEvent.keyboard('{Enter}');
  expect(save).not.toHaveBeenCalled();
  rerender(form(true));
  await userEvent.keyboard('{Enter}');
  expect(save).toHaveBeenCalledOnce();
  expect(secret.current?.read()).toBe(key);
});
