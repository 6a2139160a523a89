/*
 * Drives the menu in a real browser, so focus, layout and pointer events are the browser's own.
 * Most tests render `WithMenu`, a trigger with a fixed set of items, open it by a click and then
 * compare the focused text, the position or whether a menu is left. All choices go to one mock,
 * which is cleared before each test. Where a test calls `click()` or `focus()` on an element
 * itself, React may draw later, and so it waits for the result.
 */
import { render, screen } from '@testing-library/react';
import { useRef, useState, type ReactNode } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Dialog } from '../dialog/Dialog.tsx';
import '../theme/base.css';
import { Menu } from './Menu.tsx';
import { MenuItem } from './MenuItem.tsx';
import { Select } from './Select.tsx';

const onSelect = vi.fn();
// `mockClear` returns the mock, and Vitest would call a function returned from here as a cleanup.
// `void` drops it.
beforeEach(() => void onSelect.mockClear());

/**
 * Its items differ in how they answer a click: Move is disabled natively, Share only by
 * `aria-disabled`, Pin keeps the menu open and Delete cancels its own click. So Rename, Pin and
 * Delete are left for the arrow keys.
 */
function WithMenu({
  name = 'More',
  autoFocus = true,
  header,
}: {
  name?: string;
  autoFocus?: boolean;
  header?: ReactNode;
}) {
  const anchor = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button ref={anchor} onClick={() => setIsOpen(!isOpen)}>
        {name}
      </button>
      <Menu
        open={isOpen}
        onClose={() => setIsOpen(false)}
        anchor={anchor}
        label={name}
        autoFocus={autoFocus}
        header={header}
      >
        <MenuItem onSelect={() => onSelect('rename')}>Rename</MenuItem>
        <MenuItem disabled>Move</MenuItem>
        <MenuItem aria-disabled>Share</MenuItem>
        <MenuItem keepOpen onSelect={() => onSelect('pin')}>
          Pin
        </MenuItem>
        <MenuItem onClick={(event) => event.preventDefault()}>Delete</MenuItem>
      </Menu>
    </>
  );
}

const focused = () => document.activeElement?.textContent;
const open = (name = 'More') => userEvent.click(screen.getByRole('button', { name }));
const menu = () => screen.queryByRole('menu');

// The trigger toggles with each click that it gets, so the second half of a double click would
// close the menu again if it counted.
it('stays open after a double click, and closes with the next one', async () => {
  render(<WithMenu />);
  await userEvent.dblClick(screen.getByRole('button', { name: 'More' }));
  expect(menu()).not.toBeNull();
  await open();
  expect(menu()).toBeNull();
});

it('walks with the arrow keys over what can be chosen', async () => {
  render(<WithMenu />);
  await open();
  const visited = [focused()];
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp', 'Home', 'End']) {
    await userEvent.keyboard(`{${key}}`);
    visited.push(focused());
  }
  // From Rename, down skips Move to Pin and then Share to Delete, and once more wraps to Rename.
  // Up wraps back to Delete, and Home and End go to the two ends.
  expect(visited).toEqual(['Rename', 'Pin', 'Delete', 'Rename', 'Delete', 'Rename', 'Delete']);
});

it('closes when Tab leads on from its trigger', async () => {
  // Without `autoFocus` the focus stays on the trigger, so Tab is handled by the listener that the
  // menu adds there, not by the one on its items.
  render(<WithMenu autoFocus={false} />);
  await open();
  await userEvent.keyboard('{Tab}');
  expect(menu()).toBeNull();
});

it('moves its highlight to the item with the focus or the pointer, if that can be chosen', async () => {
  render(<WithMenu />);
  await open();
  await userEvent.keyboard('{End}');
  // Both objects are live: `dataset.gl` read after the hover shows the new state without another
  // query.
  const { dataset, style } = screen.getByRole('menu');
  const last = screen.getByRole('menuitem', { name: 'Delete' });
  expect([dataset.gl, style.getPropertyValue('--gl-y')]).toEqual(['on', `${last.offsetTop}px`]);
  await userEvent.hover(screen.getByRole('menuitem', { name: 'Share' }));
  expect(dataset.gl).toBe('off');
});

it('opens beside its trigger and tells it so', async () => {
  render(<WithMenu autoFocus={false} />);
  const trigger = screen.getByRole('button');
  await open();
  const box = trigger.getBoundingClientRect();
  const { left, top } = screen.getByRole('menu').style;
  // The left edges line up, but the menu keeps 8px from the side of the window: a trigger at 3
  // gives 8, one at 40 gives 40. The 6 below it is the default gap for a menu that opens
  // downwards.
  expect(parseFloat(left)).toBeCloseTo(Math.max(8, box.left), 2);
  expect(parseFloat(top)).toBeCloseTo(box.bottom + 6, 2);
  expect(trigger.getAttribute('aria-controls')).toBe(menu()?.id);

  // The trigger still has the focus. Up enters the menu at its end, as no item is marked as
  // chosen.
  await userEvent.keyboard('{ArrowUp}');
  expect(focused()).toBe('Delete');
  await userEvent.keyboard('{Tab}');
  expect([menu(), trigger.ariaExpanded]).toEqual([null, 'false']);
});

it('closes on a choice unless the item keeps it open', async () => {
  render(<WithMenu />);
  await open();
  // Delete prevents the default of its click, which ends the choice before the menu is told of it.
  // Pin runs its `onSelect` but sends no event to close.
  await userEvent.click(screen.getByRole('menuitem', { name: 'Delete' }));
  await userEvent.click(screen.getByRole('menuitem', { name: 'Pin' }));
  expect(menu()).toBeTruthy();
  await userEvent.click(screen.getByRole('menuitem', { name: 'Rename' }));
  expect([menu(), focused()]).toEqual([null, 'More']);
  expect(onSelect.mock.calls).toEqual([['pin'], ['rename']]);
});

it('leaves keys alone that a control in its header has used', async () => {
  // A key whose default is prevented counts as used, and the menu's own handler then leaves the
  // focus where it is.
  const header = <input aria-label="Search" onKeyDown={(event) => event.preventDefault()} />;
  render(<WithMenu autoFocus={false} header={header} />);
  await open();
  await userEvent.click(screen.getByRole('textbox'));
  await userEvent.keyboard('{ArrowDown}');
  expect(document.activeElement).toBe(screen.getByRole('textbox'));
});

it('closes by Escape without the dialog beneath, and gives the focus back', async () => {
  const onClose = vi.fn();
  render(
    <Dialog title="Project" onClose={onClose}>
      <WithMenu />
    </Dialog>,
  );
  await open();
  // The menu is drawn through a portal, yet within the dialog and not beside it.
  expect(screen.getByRole('dialog').contains(menu())).toBe(true);
  await userEvent.keyboard('{Escape}');
  // The zero matters: the first Escape must not reach the dialog, which closes only with the
  // second.
  expect([menu(), focused(), onClose.mock.calls.length]).toEqual([null, 'More', 0]);
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});

it('gives the focus back to the text from which a shortcut opened it', async () => {
  render(
    <>
      <input />
      <WithMenu />
    </>,
  );
  for (const key of ['{Escape}', '{Enter}']) {
    screen.getByRole('textbox').focus();
    // Unlike a real press, `click()` leaves the focus in the text field, as a shortcut would. That
    // field, not the trigger, has to get it back, both after Escape and after Enter has chosen
    // Rename.
    screen.getByRole('button').click();
    await vi.waitFor(() => expect(focused()).toBe('Rename'));
    await userEvent.keyboard(key);
    expect([menu(), document.activeElement]).toEqual([null, screen.getByRole('textbox')]);
  }
});

it('doesn’t take the focus on Escape when it was elsewhere', async () => {
  render(
    <>
      <WithMenu autoFocus={false} />
      <input />
    </>,
  );
  await open();
  // The focus has left the trigger by now, so giving it back on Escape would pull the user out of
  // this field.
  screen.getByRole('textbox').focus();
  await userEvent.keyboard('{Escape}');
  expect([menu(), document.activeElement]).toEqual([null, screen.getByRole('textbox')]);
});

it('closes when something else opens or is pressed', async () => {
  const options = [{ value: 'a', label: 'A' }];
  render(
    <>
      <p>Text</p>
      <iframe title="Preview" />
      <WithMenu />
      <WithMenu name="Other" />
      <Select value="a" options={options} onChange={() => undefined} aria-label="Letter" />
    </>,
  );
  await open();
  // `click()` sends no pointer events, so the first menu can't close because of a press outside
  // it. It has to give way to the one that opens.
  screen.getByRole('button', { name: 'Other' }).click();
  await vi.waitFor(() => expect(menu()?.ariaLabel).toBe('Other'));
  screen.getByRole('button', { name: 'Letter: A' }).click();
  await vi.waitFor(() => expect(menu()).toBeNull());
  expect(screen.getByRole('listbox')).toBeTruthy();
  // Presses within a frame send no pointer events to the page around it. All it notices is that
  // its window loses the focus while the frame is the active element, which these two lines
  // imitate.
  screen.getByTitle('Preview').focus();
  window.dispatchEvent(new Event('blur'));
  await vi.waitFor(() => expect(screen.queryByRole('listbox')).toBeNull());

  await open();
  await userEvent.click(screen.getByText('Text'));
  await vi.waitFor(() => expect(menu()).toBeNull());

  await open();
  window.dispatchEvent(new Event('resize'));
  await vi.waitFor(() => expect(menu()).toBeNull());
});

it('stays when a tablet’s keyboard comes up for a field in it', async () => {
  render(<WithMenu header={<input aria-label="Find" />} />);
  await open();
  screen.getByLabelText('Find').focus();
  // The same event closes a menu in the test above. Here the focus is in a field of the menu, and
  // that makes the difference.
  window.dispatchEvent(new Event('resize'));
  // Lets a frame pass, so that a close which comes late would still be seen.
  await new Promise(requestAnimationFrame);
  expect(menu()).not.toBeNull();
});

it('lets the pointer press small buttons among its items', async () => {
  const press = <button role="menuitem" tabIndex={-1} onClick={() => onSelect('edit')} />;
  render(<WithMenu header={<div style={{ padding: 8 }}>{press}</div>} />);
  await open();
  // The header stands before the list, so the first item found is the small button.
  const small = screen.getAllByRole('menuitem')[0]!;
  Object.assign(small.style, { width: '24px', height: '24px' });
  // The highlight has slid onto it by the time that it is pressed.
  await userEvent.hover(small);
  await userEvent.click(small);
  expect(onSelect).toHaveBeenCalledExactlyOnceWith('edit');
});
