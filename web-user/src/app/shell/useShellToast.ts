import { createStore } from '@qd/core/stores/store.ts';
import { useState, type ReactNode } from 'react';

const SHOWN_MS = 2300;
/** An action has to be reached, and an error understood. */
const SHOWN_LONGER_MS = 6000;

/** The shell's short confirmation. There is one at a time. */
export interface ShellToast {
  msg: ReactNode;
  error?: boolean;
  action?: ToastAction;
}

export interface ToastAction {
  label: ReactNode;
  onClick: () => void;
}

/** Toasts come and go in `toasts`, so that the shell isn't drawn for them. */
export function useShellToast() {
  return useState(createShellToast)[0];
}

function createShellToast() {
  const toasts = createStore<{ toast: ShellToast | null }>({ toast: null });
  let timer: ReturnType<typeof setTimeout> | undefined;

  function clearToast(): void {
    clearTimeout(timer);
    toasts.setState({ toast: null });
  }
  function pushToast(msg: ReactNode, options: Omit<ShellToast, 'msg'> = {}): void {
    clearTimeout(timer);
    toasts.setState({ toast: { msg, ...options } });
    timer = setTimeout(clearToast, options.action || options.error ? SHOWN_LONGER_MS : SHOWN_MS);
  }
  return { toasts, showToast: (msg: string) => pushToast(msg), pushToast, clearToast };
}
