import { fireEvent, render } from '@testing-library/react';
import { useRef } from 'react';
import { expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { useDrawerSwipe } from './useDrawerSwipe.ts';

const WIDTH = 300;

function Drawer({ isOpen, setOpen }: { isOpen: boolean; setOpen: (isOpen: boolean) => void }) {
  const drawer = useRef<HTMLElement>(null);
  useDrawerSwipe(drawer, isOpen, setOpen);
  return <nav ref={drawer} className="nr-side" style={{ width: WIDTH, height: 400 }} />;
}

it.each([
  { isOpen: false, from: 10, to: [120, 5], follows: '-180px', ends: true, why: 'pulled in' },
  { isOpen: false, from: 10, to: [90, 5], follows: '-210px', ends: false, why: 'not far enough' },
  { isOpen: false, from: 30, to: [200, 0], follows: '', why: 'not from the edge' },
  { isOpen: true, from: 200, to: [-100, 0], follows: '-100px', ends: false, why: 'pushed out' },
  { isOpen: true, from: 200, to: [-80, 0], follows: '-80px', ends: true, why: 'not far enough' },
  { isOpen: true, from: 200, to: [-60, 90], follows: '', why: 'scrolled' },
])('follows the finger: $why, $to from $from', async ({ isOpen, from, to, follows, ends }) => {
  await page.viewport(400, 800);
  const setOpen = vi.fn();
  const { container } = render(<Drawer isOpen={isOpen} setOpen={setOpen} />);
  const drawer = container.querySelector<HTMLElement>('.nr-side')!;
  const [dx = 0, dy = 0] = to;
  const touchAt = (clientX: number, clientY: number) => ({
    touches: [new Touch({ identifier: 1, target: drawer, clientX, clientY })],
  });
  fireEvent.touchStart(drawer, touchAt(from, 100));
  fireEvent.touchMove(drawer, touchAt(from + dx, 100 + dy));
  expect(drawer.style.translate).toBe(follows);
  fireEvent.touchEnd(drawer, { touches: [] });
  expect(drawer.style.translate).toBe('');
  expect(setOpen.mock.calls).toEqual(ends === undefined ? [] : [[ends]]);
});
