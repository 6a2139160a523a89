/*
 * Tests submenus in a real browser, by keyboard, by mouse and in the sheet of a narrow window. The
 * size of the window decides the form, so it is set before the menu is rendered. `menus` lists the
 * labels of the open menus from the outside in, which shows at once which submenu is open and
 * whether the outer menu has stayed.
 */
import { render, screen } from '@testing-library/react';
import { useRef, useState } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../theme/base.css';
import { Menu } from './Menu.tsx';
import { MenuItem } from './MenuItem.tsx';
import { MenuSubmenu } from './MenuSubmenu.tsx';

const chosen = vi.fn();
beforeEach(async () => {
  chosen.mockClear();
  // Wide and high enough for a menu beside its entry. It is set each time because the sheet test
  // narrows the window to 400.
  await page.viewport(800, 600);
});

/**
 * Two submenus, so that one can replace the other. Copy starts with a disabled item, so going
 * inside has to lead to Link.
 */
function WithMenu() {
  const anchor = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  return (
    <>
      <button ref={anchor} onClick={() => setIsOpen(!isOpen)}>
        More
      </button>
      <Menu open={isOpen} onClose={close} anchor={anchor} label="More" autoFocus>
        <MenuItem>Rename</MenuItem>
        <MenuSubmenu label="Fork">
          <MenuItem>Here</MenuItem>
        </MenuSubmenu>
        <MenuSubmenu label="Copy">
          <MenuItem disabled>Text</MenuItem>
          <MenuItem onSelect={() => chosen('link')}>Link</MenuItem>
          <MenuItem>Folder</MenuItem>
        </MenuSubmenu>
        <MenuItem>Delete</MenuItem>
      </Menu>
    </>
  );
}

const focused = () => document.activeElement?.textContent;
const menus = () => screen.queryAllByRole('menu').map(({ ariaLabel }) => ariaLabel);
const item = (name: string) => screen.getByRole('menuitem', { name });
/**
 * Blocks the thread, so no timer runs meanwhile. After 400 ms both the opening (120 ms) and the
 * closing (300 ms) are due and run one right after the other.
 */
function keepPageBusy(ms: number): void {
  const end = performance.now() + ms;
  while (performance.now() < end);
}
const openMenu = () => userEvent.click(screen.getByRole('button', { name: 'More' }));

it('is walked through by the keyboard, without the menu around it', async () => {
  render(<WithMenu />);
  await openMenu();
  // From Rename, up wraps to Delete and then reaches Copy, which the right arrow opens.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowRight}');
  const visited = [focused()];
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowLeft']) {
    await userEvent.keyboard(`{${key}}`);
    visited.push(focused());
  }
  // Down from Folder wraps to Link and up wraps back, all within the submenu. The left arrow
  // returns to its entry.
  expect(visited).toEqual(['Link', 'Folder', 'Link', 'Folder', 'Copy']);

  await userEvent.keyboard('{ArrowRight}{Escape}');
  expect([menus(), focused()]).toEqual([['More'], 'Copy']);
  await userEvent.keyboard('{ArrowRight}{Enter}');
  expect([menus(), focused(), chosen.mock.calls]).toEqual([[], 'More', [['link']]]);
});

it('opens under the resting pointer, one at a time, and a click right after goes inside', async () => {
  render(<WithMenu />);
  await openMenu();
  await userEvent.hover(item('Fork'));
  await vi.waitFor(() => expect(menus()).toEqual(['More', 'Fork']));
  await userEvent.hover(item('Copy'));
  // The time for one to open and for the other to close is up at once.
  keepPageBusy(400);
  // Fork's late close must not take Copy with it, which has opened just before.
  await vi.waitFor(() => expect(menus()).toEqual(['More', 'Copy']));
  expect(focused()).toBe('Rename');

  // The submenu is open already, but only through the pointer. This click therefore moves the
  // focus inside, and the next one closes.
  await userEvent.click(item('Copy'));
  expect([menus(), focused()]).toEqual([['More', 'Copy'], 'Link']);
  const [entry, submenu] = [item('Copy'), screen.getByRole('menu', { name: 'Copy' })];
  // Menus grow while they open.
  await vi.waitFor(() =>
    expect(submenu.getBoundingClientRect().left).toBe(entry.getBoundingClientRect().right + 2),
  );
  await userEvent.click(item('Copy'));
  expect(menus()).toEqual(['More']);

  await userEvent.hover(item('Delete'));
  await userEvent.hover(item('Copy'));
  await vi.waitFor(() => expect(menus()).toEqual(['More', 'Copy']));
  await userEvent.hover(item('Rename'));
  await vi.waitFor(() => expect(menus()).toEqual(['More']));
});

it('opens in place in a sheet, which a click beside it closes without reaching the page', async () => {
  await page.viewport(400, 700);
  const onPage = vi.fn();
  render(
    <div onClick={onPage}>
      <p>Page</p>
    </div>,
  );
  // Rendered apart from the page, whose handler would count any click that got through the scrim.
  render(<WithMenu />);
  await openMenu();
  await userEvent.click(item('Copy'));
  const below = item('Folder').getBoundingClientRect();
  expect(below.top).toBeGreaterThan(item('Copy').getBoundingClientRect().top);
  expect(below.bottom).toBeLessThan(item('Delete').getBoundingClientRect().bottom);
  // Once the sheet has come to rest, its last item ends 8px above the lower edge of the 700px
  // window.
  await vi.waitFor(() => expect(item('Delete').getBoundingClientRect().bottom).toBeCloseTo(692, 0));

  await userEvent.click(document.querySelector('.qd-sheet-scrim')!, { position: { x: 20, y: 20 } });
  expect([menus(), onPage.mock.calls]).toEqual([[], []]);
});
