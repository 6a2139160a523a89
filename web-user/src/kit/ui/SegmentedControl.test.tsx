import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { SegmentedControl, type SegmentedControlProps } from './SegmentedControl.tsx';

const options = [
  { value: 'a', label: 'A' },
  { value: 'b', label: 'B', disabled: true },
  { value: 'c', label: 'C', unavailable: true },
  { value: 'd', label: 'D' },
];

function press(key: string, props: Partial<SegmentedControlProps<string>> = {}) {
  const onChange = vi.fn();
  render(
    <SegmentedControl label="Scope" value="a" options={options} onChange={onChange} {...props} />,
  );
  const stop = document.querySelector<HTMLElement>('button[tabindex="0"]');
  stop?.focus();
  const isHandled = !fireEvent.keyDown(stop ?? document.body, { key });
  const focused = document.activeElement?.textContent;
  return { isHandled, focused, chosen: onChange.mock.lastCall?.[0] as string | undefined };
}

it.each([
  { key: 'ArrowRight', props: {}, focused: 'C', chosen: undefined, why: 'C can’t be chosen' },
  { key: 'ArrowLeft', props: {}, focused: 'D', chosen: 'd', why: 'it wraps round' },
  { key: 'ArrowRight', props: { value: 'd' }, focused: 'A', chosen: 'a', why: 'it wraps round' },
  { key: 'ArrowRight', props: { value: '' }, focused: 'C', chosen: undefined, why: 'starts at A' },
  { key: 'Home', props: { value: 'd' }, focused: 'A', chosen: 'a', why: 'the first' },
  { key: 'End', props: {}, focused: 'D', chosen: 'd', why: 'the last' },
  { key: 'ArrowUp', props: {}, focused: 'D', chosen: 'd', why: 'radio buttons go both ways' },
])('$key leads to $focused: $why', ({ key, props, focused, chosen }) => {
  expect(press(key, props)).toEqual({ isHandled: true, focused, chosen });
});

it.each([
  { key: 'ArrowDown', props: { semantics: 'tabs' }, why: 'tabs go sideways' },
  { key: 'ArrowRight', props: { keyboard: 'tab' }, why: 'every item is a tab stop' },
] as const)('$key does nothing where $why', ({ key, props }) => {
  expect(press(key, props)).toEqual({ isHandled: false, focused: 'A', chosen: undefined });
});

it('slides its mark to the chosen item', async () => {
  const props = { label: 'Scope', options, onChange: () => undefined };
  const { rerender } = render(<SegmentedControl {...props} value="a" />);
  const group = screen.getByRole('radiogroup');
  expect(group.dataset.ind).toBe('jump');
  await vi.waitFor(() => expect(group.dataset.ind).toBe('on'));

  rerender(<SegmentedControl {...props} value="d" />);
  const item = screen.getByRole('radio', { name: 'D' });
  expect(group.style.getPropertyValue('--seg-x')).toBe(`${item.offsetLeft}px`);
  rerender(<SegmentedControl {...props} value="" />);
  expect(group.dataset.ind).toBeUndefined();
});
