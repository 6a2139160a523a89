import { useCallback, useEffect, useState, type ReactNode } from 'react';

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

export function useShellToast() {
  const [toast, setToast] = useState<ShellToast | null>(null);
  useEffect(() => {
    if (!toast) return undefined;
    const shownMs = toast.action || toast.error ? SHOWN_LONGER_MS : SHOWN_MS;
    const timer = setTimeout(() => setToast(null), shownMs);
    return () => clearTimeout(timer);
  }, [toast]);

  const pushToast = useCallback(
    (msg: ReactNode, options: Omit<ShellToast, 'msg'> = {}) => setToast({ msg, ...options }),
    [],
  );
  const showToast = useCallback((msg: string) => setToast({ msg }), []);
  const clearToast = useCallback(() => setToast(null), []);
  return { toast, showToast, pushToast, clearToast };
}
