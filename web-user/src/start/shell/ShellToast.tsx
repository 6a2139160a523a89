import type { Store } from '@qd/core/stores/store.ts';
import { Button, classNames, Status, ToastRegion } from '#kit/ui/index.ts';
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
  return (
    <ToastRegion newest={toast ?? undefined}>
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
    </ToastRegion>
  );
}
