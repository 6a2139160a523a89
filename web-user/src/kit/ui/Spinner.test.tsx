/*
 * Checks both forms of the spinner: with a label it is a status of the given size, without one no
 * status is left.
 */
import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { Spinner } from './Spinner.tsx';

it('is announced only when it has a label', () => {
  const { rerender } = render(<Spinner size={12} label="Loading" />);
  const spinner = screen.getByRole('status', { name: 'Loading' });
  expect(spinner.style.width).toBe('12px');

  rerender(<Spinner />);
  expect(screen.queryByRole('status')).toBeNull();
});
