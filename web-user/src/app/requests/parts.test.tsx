import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { CommandText } from './parts.tsx';

it('keeps the end of a command in view, behind however many empty lines', () => {
  const { container } = render(
    <CommandText>{`npm test\n${' \n'.repeat(60)}rm -rf ~`}</CommandText>,
  );
  expect(container.textContent).toBe('npm test\n \nrm -rf ~');
});
