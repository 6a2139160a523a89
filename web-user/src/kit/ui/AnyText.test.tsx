import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { AnyText } from './AnyText.tsx';
import './theme/base.css';

it('shows data without blanks at once, and leaves prose alone', async () => {
  await document.fonts.load('14px "Geist Variable"');
  const data = 'abcdefghij'.repeat(5_000);
  const { container } = render(<AnyText>{data}</AnyText>);

  const start = performance.now();
  expect(container.offsetHeight).toBeGreaterThan(1_000);
  // With kerning it takes several seconds.
  expect(performance.now() - start).toBeLessThan(500);

  const prose = `${'word '.repeat(500)}${'中文'.repeat(500)}`;
  expect(render(<AnyText>{prose}</AnyText>).container.innerHTML).toBe(prose);
});
