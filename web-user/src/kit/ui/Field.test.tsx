import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { Field, Input } from './Field.tsx';

it('gives its input a name, a description and its error', () => {
  const { rerender } = render(
    <Field label="Name" hint="Shown to others">
      <Input aria-describedby="rules" />
    </Field>,
  );
  const input = screen.getByRole('textbox', { name: 'Name' });
  expect(input.getAttribute('aria-describedby')).toBe(`rules ${input.id}-msg`);
  expect(input.ariaInvalid).toBeNull();

  rerender(
    <Field label="Name" hint="Shown to others" error="Enter a name">
      <Input />
    </Field>,
  );
  expect(screen.getByRole('alert').id).toBe(`${input.id}-msg`);
  expect(screen.getByRole('alert').textContent).toBe('Enter a name');
  expect(input.ariaInvalid).toBe('true');
});

it.each([
  { props: {}, invalid: true },
  { props: { 'aria-invalid': false }, invalid: false },
  { props: { 'aria-invalid': 'true', invalid: false }, invalid: false },
] as const)('$props in a field with an error is invalid: $invalid', ({ props, invalid }) => {
  render(
    <Field label="Name" error="Enter a name">
      <Input {...props} />
    </Field>,
  );
  expect(screen.getByRole('textbox').ariaInvalid).toBe(invalid ? 'true' : null);
});
