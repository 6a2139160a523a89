import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { rangeText } from './rangeText.ts';

it('reads a range as it looks, without what is hidden or belongs to buttons', () => {
  const { container } = render(
    <div>
      <h2>Plan</h2>
      <p>
        Read <b>all</b> files<span aria-hidden="true">!</span>
      </p>
      <button type="button" data-copy="exclude">
        Copy
      </button>
      <p style={{ visibility: 'hidden' }}>Secret</p>
      <table>
        <tbody>
          <tr>
            <td>a</td>
            <td>b</td>
          </tr>
          <tr>
            <td>c</td>
          </tr>
        </tbody>
      </table>
    </div>,
  );
  const range = new Range();
  range.selectNodeContents(container);
  range.setStart(container.querySelector('h2')?.firstChild as Node, 1);
  expect(rangeText(range)).toBe('lan\nRead all files\na\tb\nc');
});
