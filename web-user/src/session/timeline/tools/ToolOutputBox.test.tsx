/*
 * Renders the output box and updates it with longer outputs, to check where it stays scrolled and
 * what stays selected. The distances come from measured positions, so the styles are loaded too.
 */
import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { ToolOutputBox } from './ToolOutputBox.tsx';
import './tools.css';

const tool = (phase: 'output' | 'finished', lineCount: number) => {
  const output = Array.from({ length: lineCount }, (_, index) => `Line ${index + 1}`).join('\n');
  return { tool_call_id: 'a', tool: 'Bash', phase, output } as const;
};

it('follows a command that runs, unless the user reads further up, and shows a finished one from the top', () => {
  const view = render(<ToolOutputBox tool={tool('output', 100)} />);
  const box = view.container.querySelector('pre')!;
  /** From the last line. */
  const distance = () =>
    Math.round(box.firstElementChild!.getBoundingClientRect().bottom) -
    Math.round(box.getBoundingClientRect().bottom);
  const atEnd = distance();
  view.rerender(<ToolOutputBox tool={tool('output', 200)} />);
  expect(distance()).toBe(atEnd);
  // Now 500 pixels above the end. The 100 lines added next must push the end further away, so the
  // distance has to grow past `atEnd + 500`.
  box.scrollBy(0, -500);
  view.rerender(<ToolOutputBox tool={tool('output', 300)} />);
  expect(distance()).toBeGreaterThan(atEnd + 500);
  view.unmount();

  // Mounted anew, because the box settles whether its call is live only once, on mount.
  const finished = render(<ToolOutputBox tool={tool('finished', 100)} />);
  expect(finished.container.querySelector('pre')!.scrollTop).toBe(0);
});

it('keeps what is selected in the output of a command that runs', () => {
  const view = render(<ToolOutputBox tool={tool('output', 3)} />);
  const text = view.getByText(/Line 1/).firstChild!;
  // Selects within the text node itself, so the selection holds only if the update keeps that node
  // and its first characters.
  getSelection()!.setBaseAndExtent(text, 0, text, 'Line 1'.length);
  view.rerender(<ToolOutputBox tool={tool('output', 5)} />);
  view.getByText(/Line 5/);
  expect(String(getSelection())).toBe('Line 1');
});
