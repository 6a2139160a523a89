import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { useLongPress } from './useLongPress.ts';

const onLongPress = vi.fn();
const onClick = vi.fn();

function Row() {
  return (
    <button {...useLongPress(onLongPress)} onClick={onClick}>
      Chat
    </button>
  );
}

beforeEach(async () => {
  await page.viewport(400, 700);
  vi.useFakeTimers();
  render(<Row />);
});
afterEach(() => {
  vi.useRealTimers();
  vi.clearAllMocks();
});

const row = () => screen.getByRole('button');
const at = (clientX: number, clientY: number) => ({
  touches: [new Touch({ identifier: 1, target: row(), clientX, clientY })],
});

it('tells what was pressed, and where; the click that follows does nothing', () => {
  fireEvent.touchStart(row(), at(30, 40));
  fireEvent.touchMove(row(), at(35, 32));
  vi.advanceTimersByTime(500);
  expect(onLongPress.mock.calls).toEqual([[{ element: row(), x: 30, y: 40 }]]);
  expect(fireEvent.touchEnd(row())).toBe(false);
  fireEvent.click(row());
  expect(onClick).not.toHaveBeenCalled();

  fireEvent.touchStart(row(), at(30, 40));
  fireEvent.touchEnd(row());
  fireEvent.click(row());
  expect(onClick).toHaveBeenCalledOnce();
});

it('leaves scrolling and wide windows alone', async () => {
  fireEvent.touchStart(row(), at(30, 40));
  fireEvent.touchMove(row(), at(30, 51));
  vi.advanceTimersByTime(500);
  await page.viewport(900, 700);
  fireEvent.touchStart(row(), at(30, 40));
  vi.advanceTimersByTime(500);
  expect(onLongPress).not.toHaveBeenCalled();
  expect(fireEvent.contextMenu(row())).toBe(true);
});
