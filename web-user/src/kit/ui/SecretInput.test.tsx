import { fireEvent, render, screen } from '@testing-library/react';
import { createRef } from 'react';
import { beforeEach, expect, it } from 'vitest';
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
  const values = [...document.querySelectorAll('input')].map(({ value }) => value);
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
