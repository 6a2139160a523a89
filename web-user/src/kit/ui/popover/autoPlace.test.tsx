import { fireEvent, render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { expect, it } from 'vitest';
import { useAutoPlace, type UseAutoPlaceOptions } from './autoPlace.ts';

/** A button at some height of the window, and a box that its style sheet hangs below it. */
function Popover({ top, height, ...options }: UseAutoPlaceOptions & PopoverProps) {
  const box = useRef<HTMLDivElement>(null);
  useAutoPlace(box, options);
  return (
    <div data-testid="anchor" style={{ position: 'fixed', top, height: 30, width: 100 }}>
      <style>{'.box { position: absolute; top: 38px; width: 100px }'}</style>
      <div ref={box} data-testid="box" className="box">
        <div style={{ height }} />
      </div>
    </div>
  );
}
interface PopoverProps {
  top: number;
  height: number;
}

const edges = (id: string) => screen.getByTestId(id).getBoundingClientRect();

it('leaves a box where its style sheet puts it, as long as there is room', () => {
  render(<Popover top={100} height={200} />);
  expect(screen.getByTestId('box').dataset.side).toBe('down');
  expect(edges('box').top).toBe(138);
});

it('turns a box over at the edge of the window, also when its anchor gets there by scrolling', () => {
  render(<Popover top={100} height={200} />);
  screen.getByTestId('anchor').style.top = `${innerHeight - 100}px`;
  fireEvent.scroll(document);
  expect(screen.getByTestId('box').dataset.side).toBe('up');
  expect(edges('box').bottom).toBe(edges('anchor').top - 8);
});

it('lets a box scroll that fits on neither side', () => {
  render(<Popover top={200} height={innerHeight} always />);
  const { dataset, style } = screen.getByTestId('box');
  expect([dataset.side, style.overflowY]).toEqual(['down', 'auto']);
  expect(edges('box').bottom).toBe(innerHeight - 8);
});
