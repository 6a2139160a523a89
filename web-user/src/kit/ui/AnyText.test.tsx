/*
 * Compares the layout time of a long unbroken text with and without AnyText, then checks that
 * prose gets no wrapper.
 */
import { render } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it } from 'vitest';
import { AnyText } from './AnyText.tsx';
import './theme/base.css';

function layoutMs(content: ReactNode): number {
  const { container, unmount } = render(content);
  const start = performance.now();
  // Reading the height forces the layout that is being timed.
  expect(container.offsetHeight).toBeGreaterThan(300);
  const end = performance.now();
  unmount();
  return end - start;
}

it('shows data without blanks at once, and leaves prose alone', async () => {
  await document.fonts.load('14px "Geist Variable"');
  const data = 'abcdefghij'.repeat(1_500);
  // Kerning takes about a hundred times as long, however busy the machine is.
  const kernedMs = layoutMs(data);
  expect(layoutMs(<AnyText>{data}</AnyText>)).toBeLessThan(kernedMs / 3);

  // Its longest word has four letters and Chinese doesn't count, so the run of 300 characters is
  // never reached.
  const prose = `${'word '.repeat(500)}${'中文'.repeat(500)}`;
  expect(render(<AnyText>{prose}</AnyText>).container.innerHTML).toBe(prose);
});
