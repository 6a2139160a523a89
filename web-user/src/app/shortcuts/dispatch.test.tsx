/*
 * Tests the way of a key press from the page through `ShortcutsProvider` to a handler, a command
 * or a menu. `renderPage` puts the content inside a provider, `Handler` registers there for one
 * shortcut, and `press` sends the key and tells whether it was taken. Calls are collected in
 * `ran`. The presses hold Ctrl for `Mod`, so the tests need a browser in which `detectOs` gives
 * `win`.
 */
import { createRegistries } from '@qd/core/registry/index.ts';
import { fireEvent, render, screen } from '@testing-library/react';
import { useRef, useState, type ReactNode } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Menu, MenuItem } from '#kit/ui/index.ts';
import type { ShortcutHandler } from './handlers.ts';
import { useShortcut } from './shortcutsContext.ts';
import { ShortcutsProvider } from './ShortcutsProvider.tsx';
import type { ShortcutId } from './shortcutTable.ts';

interface HandlerProps extends Partial<ShortcutHandler> {
  id: ShortcutId;
}

/**
 * Registered for as long as it is mounted. What isn't `id` or `run`, such as `when`, goes to the
 * handler as it is.
 */
function Handler({ id, run = ran, ...rest }: HandlerProps) {
  useShortcut(id, { run: (digit) => run(digit), ...rest });
  return null;
}

const ran = vi.fn();
/**
 * Shared by all tests here and not reset between them, so a test that registers something has to
 * remove it again.
 */
const registries = createRegistries();

function renderPage(children: ReactNode) {
  // The provider stays the same through each rerender, so handlers that keep their `key` stay
  // registered, in their old order.
  const page = (content: ReactNode) => (
    <ShortcutsProvider registries={registries}>{content}</ShortcutsProvider>
  );
  const { rerender } = render(page(children));
  return (content: ReactNode) => rerender(page(content));
}

/** Presses a physical key. Returns whether it was taken. */
function press(code: string, keys: KeyboardEventInit = {}, target: Element = document.body) {
  // `fireEvent` gives false once a listener has called `preventDefault`, which the dispatcher does
  // just before it runs something.
  return !fireEvent.keyDown(target, { code, ...keys });
}

beforeEach(() => {
  ran.mockReset();
});

it('goes by the place of the key, not by its letter, and works while the user types', () => {
  renderPage(
    <>
      <Handler id="search" />
      <input aria-label="Name" />
    </>,
  );
  // The first press is the K key on a Russian layout, the second a V key that types "k". Only the
  // first counts, as `code` is compared and `key` is not.
  expect(press('KeyK', { key: 'л', ctrlKey: true }, screen.getByLabelText('Name'))).toBe(true);
  expect(press('KeyV', { key: 'k', ctrlKey: true })).toBe(false);
  expect(ran).toHaveBeenCalledOnce();
});

it('asks the newest handler first, and the one before it when that refuses', () => {
  const newer = vi.fn();
  const when = vi.fn(() => true);
  const rerender = renderPage(<Handler key="old" id="search" />);
  // The old handler keeps its `key` and stays mounted, so the other one registers after it and is
  // the newest.
  rerender([
    <Handler key="old" id="search" />,
    <Handler key="new" id="search" run={newer} when={when} />,
  ]);

  press('KeyK', { ctrlKey: true });
  when.mockReturnValue(false);
  press('KeyK', { ctrlKey: true });
  rerender(null);

  // The first press went to `newer`. At the second its `when` refused, and `ran` got the press.
  expect([newer.mock.calls.length, ran.mock.calls.length]).toEqual([1, 1]);
  expect(press('KeyK', { ctrlKey: true })).toBe(false);
});

it.each<[string, string, KeyboardEventInit]>([
  ['a key of an input method', 'KeyK', { ctrlKey: true, isComposing: true }],
  ['the key that ends a composition', 'KeyK', { ctrlKey: true, keyCode: 229 }],
  ['a character that needs AltGr', 'KeyL', { ctrlKey: true, altKey: true, modifierAltGraph: true }],
  ['another modifier too many', 'KeyK', { ctrlKey: true, shiftKey: true }],
  ['the digit 0', 'Digit0', { ctrlKey: true }],
  ['the number pad', 'Numpad2', { ctrlKey: true }],
])('leaves alone %s', (_what, code, keys) => {
  // `search` and `gotoChat` do answer to Ctrl+K and Ctrl+2 in other tests, so here it is the
  // matching that turns the press away, not the lack of a handler.
  renderPage(
    (['search', 'copyLink', 'gotoChat'] as const).map((id) => <Handler key={id} id={id} />),
  );
  expect(press(code, keys)).toBe(false);
  expect(ran).not.toHaveBeenCalled();
});

it('passes on which digit was pressed, by a key that browsers keep too', () => {
  // Ctrl with a digit is among the keys that `isBrowserReserved` knows. The dispatcher doesn't ask
  // for that and listens for such keys all the same.
  renderPage(<Handler id="gotoChat" />);
  press('Digit2', { ctrlKey: true });
  expect(ran).toHaveBeenCalledWith(2);
});

it('leaves plain keys to fields and buttons, but for a few in the composer', () => {
  renderPage(
    <>
      {(['clearUnread', 'stop', 'editLast', 'approve'] as const).map((id) => (
        <Handler key={id} id={id} run={() => ran(id)} />
      ))}
      <input aria-label="Name" />
      <textarea data-kb="composer" aria-label="Message" />
      <button>Go</button>
    </>,
  );
  const [field, composer, button] = [
    screen.getByLabelText('Name'),
    screen.getByLabelText('Message'),
    screen.getByRole('button'),
  ];
  // Shift alone doesn't keep a key from being plain, so the field keeps this one too.
  press('Escape', { shiftKey: true }, field);
  press('Escape', {}, field);
  press('ArrowUp', {}, button);
  press('Enter', {}, button);
  // Enter in the composer is for sending the message, so `approve` mustn't take it.
  press('Enter', {}, composer);
  expect(ran).not.toHaveBeenCalled();

  press('Escape', { shiftKey: true }, composer);
  press('Escape', {}, composer);
  press('ArrowUp', {}, composer);
  // Goes to the body, where no field or button needs Enter.
  press('Enter');
  expect(ran.mock.calls.flat()).toEqual(['clearUnread', 'stop', 'editLast', 'approve']);
});

it('chooses from an open menu by digit, and lets no other plain key through', () => {
  renderPage(
    <>
      <Handler id="stop" />
      <div role="menu">
        <button role="menuitem">Of the menu below</button>
      </div>
      <div role="menu">
        <button role="menuitem" disabled>
          No
        </button>
        <button role="menuitem" onClick={() => ran('first')}>
          First
        </button>
        <input aria-label="Filter" />
      </div>
      <div hidden>
        <div role="menu" />
      </div>
    </>,
  );
  press('Escape');
  // In a field the digit is text, even if the field is part of the menu.
  press('Digit1', {}, screen.getByLabelText('Filter'));
  expect(ran).not.toHaveBeenCalled();
  // Chooses the first enabled item of the last visible menu. The disabled item isn't counted, and
  // the hidden menu after it is passed over.
  press('Digit1');
  expect(ran.mock.calls).toEqual([['first']]);
});

it('rests while a dialog is open, unless that is hidden', () => {
  const rerender = renderPage(<Handler id="search" />);
  const dialog = <div key="dialog" role="dialog" aria-modal="true" />;
  rerender([<Handler key="search" id="search" />, dialog]);
  expect(press('KeyK', { ctrlKey: true })).toBe(false);
  // The dialog itself has no style of its own here. It is hidden by an element two levels up, so a
  // look at the dialog's own style wouldn't do.
  rerender([
    <Handler key="search" id="search" />,
    <div key="pane" style={{ display: 'none' }}>
      <section>{dialog}</section>
    </div>,
  ]);
  expect(press('KeyK', { ctrlKey: true })).toBe(true);
});

it('leads on to the next chat past a dialog that nobody asked for', () => {
  const rerender = renderPage(<Handler id="needsYou" />);
  const next = () => press('KeyA', { ctrlKey: true, altKey: true });
  // React would write `data-unasked="false"` for false, and the attribute would still be there.
  // With undefined it is left out.
  const dialog = (isUnasked: boolean) => (
    <div key="dialog" role="dialog" aria-modal="true" data-unasked={isUnasked || undefined} />
  );
  rerender([<Handler key="needsYou" id="needsYou" />, dialog(true)]);
  expect(next()).toBe(true);
  rerender([<Handler key="needsYou" id="needsYou" />, dialog(false)]);
  expect(next()).toBe(false);
});

it('runs commands that features bind to keys, in the composer before its own Enter', () => {
  // `a` and `b` are bound to the same keys, as `mod+Return` is normalized to `Mod+Enter`. The
  // command of `a` is disabled, so the search has to go on to `b`.
  const undos = [
    registries.commands.register({ id: 'other', label: 'Other', run: () => ran('other') }),
    registries.commands.register({
      id: 'off',
      label: 'Off',
      enabled: () => false,
      run: () => ran('off'),
    }),
    registries.shortcuts.register({ id: 'a', keys: 'mod+enter', command: 'off', scope: 'global' }),
    registries.shortcuts.register({
      id: 'b',
      keys: 'mod+Return',
      command: 'other',
      scope: 'composer',
    }),
    registries.shortcuts.register({ id: 'c', keys: 'mod+j', command: 'other', scope: 'timeline' }),
  ];
  const ownEnter = vi.fn();
  renderPage(<textarea data-kb="composer" aria-label="Message" onKeyDown={ownEnter} />);

  // The provider catches this press at the document in the capture phase and stops it there,
  // before React can pass it to the field's `onKeyDown`.
  expect(press('Enter', { ctrlKey: true }, screen.getByLabelText('Message'))).toBe(true);
  // Outside the composer `b` isn't served, and `a` still has a disabled command. Ctrl+J fails by
  // its scope, `timeline`.
  expect(press('Enter', { ctrlKey: true })).toBe(false);
  expect(press('KeyJ', { ctrlKey: true })).toBe(false);
  press('Enter', {}, screen.getByLabelText('Message'));

  expect(ran.mock.calls).toEqual([['other']]);
  // The one call is from the plain Enter.
  expect(ownEnter).toHaveBeenCalledOnce();
  for (const undo of undos) undo();
});

it('opens the picker of the pane in which the user works', () => {
  const pane = (name: string, isActive?: boolean) => (
    <div key={name} data-session-pane={name} data-pane-active={isActive}>
      <input aria-label={name} />
      <button data-kb-open="model" onClick={() => ran(name)} />
    </div>
  );
  renderPage([pane('left'), pane('middle', true), pane('right')]);
  const openModels = () => press('KeyM', { ctrlKey: true, shiftKey: true });

  openModels();
  // Both presses go to the body, so it is the focus that tells the panes apart. It counts for more
  // than `data-pane-active`, which decides only while no pane has the focus.
  screen.getByLabelText('left').focus();
  openModels();
  expect(ran.mock.calls.flat()).toEqual(['middle', 'left']);
});

it('leads the focus into a menu that was opened by key', async () => {
  function Attach() {
    const [isOpen, setIsOpen] = useState(false);
    const button = useRef<HTMLButtonElement>(null);
    return (
      <>
        <button ref={button} data-kb-open="attach" onClick={() => setIsOpen(!isOpen)} />
        <Menu open={isOpen} onClose={() => setIsOpen(false)} anchor={button} label="Add">
          <MenuItem>Upload</MenuItem>
        </Menu>
      </>
    );
  }
  renderPage([<input key="message" aria-label="Message" />, <Attach key="attach" />]);
  const message = screen.getByLabelText('Message');
  message.focus();

  // Real key presses, unlike those of `press`, so the browser also moves the focus and clicks
  // buttons by Enter.
  await userEvent.keyboard('{Control>}u{/Control}');
  await vi.waitFor(() =>
    expect(document.activeElement).toBe(screen.getByRole('menuitem', { name: 'Upload' })),
  );
  await userEvent.keyboard('{Escape}');
  // Back to the field that had the focus before the key, not to the button that the menu hangs on.
  expect(document.activeElement).toBe(message);

  // The menu closes for the command menu, which can't give the focus back into it.
  await userEvent.keyboard('{Tab}{Enter}{ArrowDown}');
  // This time the user has opened the menu from its button, reached by Tab from the field.
  expect(document.activeElement).toBe(screen.getByRole('menuitem', { name: 'Upload' }));
  await userEvent.keyboard('{Control>}{Shift>}P{/Shift}{/Control}{Escape}');
  // The menu item that had the focus is gone with its menu, so the focus ends on the button.
  expect(document.activeElement).toBe(document.querySelector('[data-kb-open]'));
});
