import { fireEvent, render, screen } from '@testing-library/react';
import { useRef, type RefObject } from 'react';
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { DrawerResizeOptions } from './drawerResizer.ts';
import { useDrawerResize } from './useDrawerResize.ts';

const onCommit = vi.fn();

/** A page of 1000 px with an open drawer of 400. */
function renderPage(options: Partial<DrawerResizeOptions> = {}) {
  onCommit.mockClear();
  function Page() {
    const host = useRef<HTMLDivElement>(null);
    return (
      <div ref={host} data-testid="host" style={{ position: 'fixed', left: 0, width: 1000 }}>
        <Drawer host={host} />
      </div>
    );
  }
  function Drawer({ host }: { host: RefObject<HTMLDivElement | null> }) {
    const { handleRef, mirrorRef, ...handlers } = useDrawerResize(host, {
      open: true,
      width: 400,
      maximized: false,
      onCommit,
      ...options,
    });
    return (
      <div ref={mirrorRef}>
        <div ref={handleRef} role="separator" tabIndex={0} {...handlers} />
      </div>
    );
  }
  render(<Page />);
}

const host = () => screen.getByTestId('host');
const handle = () => screen.getByRole('separator');
const width = () => host().style.getPropertyValue('--dw-w');
const at = (clientX: number, buttons = 1) => ({ clientX, buttons, pointerId: 1 });

it('moves the edge with the pointer and tells the owner once, at the end', async () => {
  renderPage();
  expect(width()).toBe('400px');

  // Taken 3 px beside the edge.
  fireEvent.pointerDown(handle(), at(603));
  fireEvent.pointerMove(window, at(403));
  await vi.waitFor(() => expect(width()).toBe('600px'));
  expect(handle().ariaValueNow).toBe('600');
  fireEvent.pointerMove(window, at(103));
  await vi.waitFor(() => expect(host().className).toBe('dw-on dw-drag dw-snap'));
  expect(onCommit).not.toHaveBeenCalled();

  fireEvent.pointerUp(window, at(103, 0));
  expect(onCommit.mock.calls).toEqual([[{ width: 620, maximize: true }]]);
  expect(host().className).toBe('dw-on dw-max');
});

it('keeps the pointer over a framed page, which takes it otherwise', async () => {
  await page.viewport(1000, 600);
  renderPage();
  handle().style.cssText = 'position: fixed; left: 597px; top: 0; width: 6px; height: 100px';
  const frame = document.createElement('iframe');
  frame.style.cssText = 'position: fixed; left: 300px; top: 0; width: 200px; border: 0';
  // The style sheet keeps the pointer as well.
  frame.style.pointerEvents = 'auto';
  host().append(frame);
  await userEvent.dragAndDrop(handle(), frame);
  expect(onCommit).toHaveBeenCalledWith({ width: 600, maximize: false });
});

it.each([
  { why: 'a drag that the system ends', end: () => fireEvent.pointerCancel(window, at(300, 0)) },
  { why: 'a press without a move', end: () => fireEvent.pointerUp(window, at(603, 0)), to: 603 },
])('$why changes nothing', ({ end, to = 300 }) => {
  renderPage();
  fireEvent.pointerDown(handle(), at(603));
  fireEvent.pointerMove(window, at(to));
  end();
  expect([width(), host().className]).toEqual(['400px', 'dw-on']);
  expect(onCommit).not.toHaveBeenCalled();
});

it('leaves the page its least width, and fits again when the page changes', async () => {
  renderPage({ width: 900 });
  expect(width()).toBe('620px');
  host().style.width = '800px';
  await vi.waitFor(() => expect(width()).toBe('420px'));
});

it('follows the arrow keys', () => {
  renderPage();
  fireEvent.keyDown(handle(), { key: 'ArrowLeft' });
  expect(onCommit).toHaveBeenCalledWith({ width: 420, maximize: false });
});
