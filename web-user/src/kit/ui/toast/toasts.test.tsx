import { act, fireEvent, render, screen } from '@testing-library/react';
import { useEffect } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { Dialog } from '../dialog/Dialog.tsx';
import { ToastProvider, useToast, type PushToast } from './toasts.tsx';

let push: PushToast = () => undefined;
function Pusher() {
  const toast = useToast();
  useEffect(() => {
    push = toast;
  }, [toast]);
  return null;
}

const shown = () =>
  Array.from(document.querySelectorAll<HTMLElement>('.toast'), (toast) => [
    toast.textContent,
    toast.dataset.state,
  ]);
const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms));

beforeEach(() => {
  vi.useFakeTimers();
  render(
    <ToastProvider>
      <Pusher />
    </ToastProvider>,
  );
  return () => vi.useRealTimers();
});

it('shows toasts in their order, errors longer, and lets them leave', () => {
  act(() => {
    push('Saved');
    push('Failed', { error: true });
  });
  expect(screen.getByRole('alert').textContent).toBe('Failed');
  wait(2600);
  expect(shown()).toEqual([
    ['Saved', 'closed'],
    ['Failed', 'open'],
  ]);
  wait(260);
  expect(shown()).toEqual([['Failed', 'open']]);
  wait(6000);
  expect(shown()).toEqual([]);
});

it('removes a toast at once under reduced motion', () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  act(() => push('Saved'));
  wait(2600);
  expect(shown()).toEqual([]);
});

it('runs an action once', () => {
  const undo = vi.fn();
  act(() => push('Archived', { action: { label: 'Undo', onClick: undo } }));
  const button = screen.getByRole('button', { name: 'Undo' });
  fireEvent.click(button);
  fireEvent.click(button);
  expect(undo).toHaveBeenCalledOnce();
  wait(260);
  expect(shown()).toEqual([]);
});

it('can be pressed while a dialog is open, and outlives it', () => {
  const atButton = () => {
    const button = screen.getByRole('button', { name: 'Undo' });
    const { x, y } = button.getBoundingClientRect();
    // What is out of reach isn't met.
    return document.elementFromPoint(x + 4, y + 4) === button;
  };
  const close = vi.fn();
  act(() => push('Archived', { action: { label: 'Undo', onClick: () => undefined } }));
  const dialog = render(<Dialog title="Projects" onClose={close} />);
  expect(atButton(), 'after the dialog').toBe(true);
  act(() => push('Saved'));
  expect(atButton(), 'with news').toBe(true);
  fireEvent.mouseDown(screen.getByRole('button', { name: 'Undo' }));
  expect(close).not.toHaveBeenCalled();
  dialog.unmount();
  expect(atButton(), 'once it has closed').toBe(true);
  expect(document.querySelectorAll('.toast')).toHaveLength(2);
});

it('does nothing outside a provider', () => {
  render(<Pusher />);
  expect(() => push('Lost')).not.toThrow();
});
