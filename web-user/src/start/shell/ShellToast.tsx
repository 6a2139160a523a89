import type { Store } from '@qd/core/stores/store.ts';
import { useLayoutEffect, useRef } from 'react';
import { Button, classNames, leaveTopLayer, showInTopLayer, Status } from '#kit/ui/index.ts';
import type { ShellToast as Toast } from '#app/shell/useShellToast.ts';
import { useStore } from '#app/useStore.ts';

export interface ShellToastProps {
  toasts: Store<{ toast: Toast | null }>;
  onClose: () => void;
}

/** The short confirmation at the bottom of the window. */
export function ShellToast({ toasts, onClose }: ShellToastProps) {
  const { toast } = useStore(toasts);
  const { msg, error, action } = toast ?? {};
  const region = useRef<HTMLDivElement>(null);

  // A dialog that is open would dim what is told about it.
  useLayoutEffect(() => {
    if (!region.current) return;
    if (toast) showInTopLayer(region.current);
    else leaveTopLayer(region.current);
  }, [toast]);

  return (
    <div ref={region} className="toasts">
      {toast && (
        <Status
          as="div"
          className={classNames('toast', error && 'toast--error', action && 'toast--action')}
        >
          {action ? <span>{msg}</span> : msg}
          {action && (
            <Button
              variant="ghost"
              size="sm"
              className="toast-act"
              onClick={() => {
                onClose();
                action.onClick();
              }}
            >
              {action.label}
            </Button>
          )}
        </Status>
      )}
    </div>
  );
}
