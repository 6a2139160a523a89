import {
  createContext,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type Dispatch,
  type ReactNode,
  type SetStateAction,
} from 'react';
import { createPortal } from 'react-dom';
import { placeInReach } from '../../page/placeInReach.ts';
import { AnyText } from '../AnyText.tsx';
import { Button } from '../Button.tsx';
import { classNames } from '../classNames.ts';
import { prefersReducedMotion } from '../motion/motion.ts';
import { Status } from '../Status.tsx';
import { openLayers } from '../popover/escape.ts';
import { leaveTopLayer, showInTopLayer } from '../popover/topLayer.ts';
import './toasts.css';

const SHOWN_MS = 2600;
/** An error is longer to read, and an action has to be reached. */
const SHOWN_LONG_MS = 6000;
const LEAVING_MS = 260;

export interface ToastOptions {
  error?: boolean;
  action?: { label: ReactNode; onClick: () => void };
}

export type PushToast = (message: ReactNode, options?: ToastOptions) => void;

interface Toast extends ToastOptions {
  id: number;
  message: ReactNode;
  leaving: boolean;
}

const PushContext = createContext<PushToast>(() => undefined);

/** Shows a short confirmation at the bottom of the window. Without a provider nothing happens. */
export function useToast(): PushToast {
  return useContext(PushContext);
}

export interface ToastBridgeProps {
  push: PushToast;
  children: ReactNode;
}

/** Sends the toasts of everything inside to another place. */
export function ToastBridge({ push, children }: ToastBridgeProps) {
  return <PushContext value={push}>{children}</PushContext>;
}

export function ToastProvider({ children }: { children: ReactNode }) {
  const [toasts, setToasts] = useState<readonly Toast[]>([]);
  const [queue] = useState(() => createToastQueue(setToasts));
  useEffect(() => queue.stop, [queue]);

  return (
    <PushContext value={queue.push}>
      {children}
      <ToastRegion className="qd-settings" newest={toasts.at(-1)?.id}>
        {toasts.map((toast) => (
          <ToastView key={toast.id} toast={toast} onDismiss={queue.dismiss} />
        ))}
      </ToastRegion>
    </PushContext>
  );
}

export interface ToastRegionProps {
  className?: string;
  /** Tells the newest toast from those before it. Without it there is none. */
  newest: unknown;
  children: ReactNode;
}

/**
 * Where toasts stand: above a dialog that is open, which would dim what is told about it, and in it, since
 * nothing outside can be pressed.
 */
export function ToastRegion({ className, newest, children }: ToastRegionProps) {
  const region = useRef<HTMLDivElement>(null);
  const [home] = useState(() => document.createElement('div'));
  useLayoutEffect(() => () => home.remove(), [home]);
  useLayoutEffect(() => {
    const { current } = region;
    if (!current) return undefined;
    if (newest === undefined) return leaveTopLayer(current);
    const moveIn = () => {
      const place = placeInReach();
      if (home.parentElement === place) return;
      place.append(home);
      showInTopLayer(current);
    };
    moveIn();
    showInTopLayer(current);
    return openLayers.subscribe(moveIn);
  }, [home, newest]);
  return createPortal(
    <div ref={region} className={classNames(className, 'toasts')}>
      {children}
    </div>,
    home,
  );
}

interface ToastViewProps {
  toast: Toast;
  onDismiss: (id: number) => void;
}

function ToastView({ toast, onDismiss }: ToastViewProps) {
  const { id, error, action, leaving } = toast;
  const message = <AnyText>{toast.message}</AnyText>;
  return (
    <Status
      as="div"
      isAlert={error}
      className={classNames('toast', error && 'toast--error', action && 'toast--action')}
      data-state={leaving ? 'closed' : 'open'}
    >
      {action ? <span>{message}</span> : message}
      {action && (
        <Button
          variant="ghost"
          size="sm"
          className="toast-act"
          disabled={leaving}
          onClick={() => {
            onDismiss(id);
            action.onClick();
          }}
        >
          {action.label}
        </Button>
      )}
    </Status>
  );
}

function createToastQueue(update: Dispatch<SetStateAction<readonly Toast[]>>) {
  const timers = new Set<ReturnType<typeof setTimeout>>();
  let lastId = 0;

  function after(delayMs: number, run: () => void): void {
    const timer = setTimeout(() => {
      timers.delete(timer);
      run();
    }, delayMs);
    timers.add(timer);
  }

  function push(message: ReactNode, { error, action }: ToastOptions = {}): void {
    lastId += 1;
    const id = lastId;
    update((toasts) => [...toasts, { id, message, error, action, leaving: false }]);
    after(error || action ? SHOWN_LONG_MS : SHOWN_MS, () => dismiss(id));
  }

  function dismiss(id: number): void {
    if (prefersReducedMotion()) {
      remove(id);
      return;
    }
    update((toasts) =>
      toasts.map((toast) => (toast.id === id ? { ...toast, leaving: true } : toast)),
    );
    after(LEAVING_MS, () => remove(id));
  }

  function remove(id: number): void {
    update((toasts) => toasts.filter((toast) => toast.id !== id));
  }

  function stop(): void {
    for (const timer of timers) clearTimeout(timer);
    timers.clear();
  }

  return { push, dismiss, stop };
}
