import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { IconButton } from '../IconButton.tsx';
import '../theme/base.css';
import { InfoTip } from './InfoTip.tsx';
import { installTooltips } from './tooltips.ts';

let isNarrow = false;
installTooltips({ narrow: () => isNarrow });
const tip = () => {
  const element = document.querySelector<HTMLElement>('#uiTip.on');
  return element && !element.hidden ? element.innerText : null;
};

beforeEach(() => {
  isNarrow = false;
  vi.useFakeTimers();
  return () => {
    fireEvent.scroll(document);
    vi.useRealTimers();
  };
});

let clientX = 0;
const hover = (element: Element, pointerType = 'mouse') =>
  fireEvent.pointerOver(element, { pointerType, clientX: ++clientX });

it('shows the one tip of the page after a short rest of the pointer', () => {
  render(<IconButton icon="fork" label="Fork" tipSub="Keeps this chat" aria-haspopup="menu" />);
  const button = screen.getByRole('button');

  hover(button.firstElementChild!);
  vi.advanceTimersByTime(119);
  expect(tip()).toBeNull();
  vi.advanceTimersByTime(1);
  expect(tip()).toBe('Fork\nKeeps this chat');
  fireEvent.pointerOut(button, { relatedTarget: document.body });
  expect(tip()).toBeNull();

  hover(button, 'touch');
  vi.runAllTimers();
  expect(tip()).toBeNull();

  // Its menu is open: a tip would cover it.
  button.ariaExpanded = 'true';
  hover(button);
  vi.runAllTimers();
  expect(tip()).toBeNull();
  button.ariaExpanded = 'false';
  hover(button);
  vi.runAllTimers();
  expect(tip()).toBe('Fork\nKeeps this chat');
});

it('stays away after the other mouse button until the pointer has left', () => {
  render(<IconButton icon="fork" label="Fork" />);
  const button = screen.getByRole('button');
  hover(button);
  vi.runAllTimers();
  fireEvent.contextMenu(button);
  hover(button);
  vi.runAllTimers();
  expect(tip()).toBeNull();
  fireEvent.pointerOut(button, { relatedTarget: document.body });
  hover(button);
  vi.runAllTimers();
  expect(tip()).toBe('Fork');
});

it('shows for nothing that comes under a pointer that rests, and not while somebody writes', () => {
  render(
    <>
      <IconButton icon="fork" label="Fork" />
      <IconButton icon="copy" label="Copy" />
      <input />
    </>,
  );
  hover(screen.getByRole('button', { name: 'Fork' }));
  vi.runAllTimers();
  fireEvent.pointerOver(screen.getByRole('button', { name: 'Copy' }), { clientX });
  vi.runAllTimers();
  expect(tip()).toBeNull();
  hover(screen.getByRole('button', { name: 'Copy' }));
  vi.runAllTimers();
  expect(tip()).toBe('Copy');
  fireEvent.input(screen.getByRole('textbox'), { target: { value: 'a' } });
  expect(tip()).toBeNull();
});

it('follows the words of its element', async () => {
  const { rerender } = render(<IconButton icon="copy" label="Copy" />);
  hover(screen.getByRole('button'));
  vi.runAllTimers();
  rerender(<IconButton icon="copy" label="Copied" />);
  await act(() => Promise.resolve());
  expect(tip()).toBe('Copied');
});

it('puts an explanation away by Escape without closing what it stands in', () => {
  render(<InfoTip label="About forks">Keeps this chat</InfoTip>);
  const button = screen.getByRole('button');
  act(() => button.focus());
  expect(tip()).toBe('Keeps this chat');
  expect(fireEvent.keyDown(button, { key: 'Escape' })).toBe(false);
  expect(tip()).toBeNull();
  expect(fireEvent.keyDown(button, { key: 'Escape' })).toBe(true);
});

it('shows at once by keyboard, and not at all in a narrow window', async () => {
  vi.useRealTimers();
  render(
    <>
      <IconButton icon="fork" label="Fork" />
      <InfoTip label="About forks">
        Keeps <b>this</b> chat
      </InfoTip>
    </>,
  );
  await userEvent.keyboard('{Tab}');
  expect(tip()).toBe('Fork');
  await userEvent.keyboard('{Escape}');
  expect(tip()).toBeNull();

  isNarrow = true;
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Tab}');
  expect(tip()).toBeNull();
  // There is no hovering on a small screen, but explanations can be tapped.
  await userEvent.click(screen.getByRole('button', { name: 'About forks' }));
  expect(tip()).toBe('Keeps this chat');
});

it('goes along with an element that a key moves', async () => {
  vi.useRealTimers();
  const move = ({ currentTarget }: { currentTarget: HTMLElement }) =>
    void (currentTarget.style.marginTop = '90px');
  render(<IconButton icon="fork" label="Fork" onKeyDown={move} />);
  await userEvent.keyboard('{Tab}');
  const top = () => document.querySelector('#uiTip.on')!.getBoundingClientRect().top;
  const before = top();
  await userEvent.keyboard('{ArrowDown}');
  await vi.waitFor(() => expect(top()).toBe(before + 90));
});
