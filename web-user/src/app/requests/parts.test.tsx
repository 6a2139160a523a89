import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { CardError, CommandText } from './parts.tsx';

it('keeps the end of a command in view, behind however many empty lines', () => {
  const { container } = render(
    <CommandText>{`npm test\n${' \n'.repeat(60)}rm -rf ~`}</CommandText>,
  );
  expect(container.textContent).toBe('npm test\n \nrm -rf ~');
});

it('alerts of a failed answer when it fails, not again when somebody comes back to it', () => {
  const isAlert = () => screen.queryByRole('alert') !== null;
  const { rerender } = render(<CardError>Not sent</CardError>);
  expect(isAlert()).toBe(false);
  rerender(<CardError>{undefined}</CardError>);
  rerender(<CardError>Not sent</CardError>);
  expect(isAlert()).toBe(true);
});
