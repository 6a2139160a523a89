import type { ComponentProps, MouseEvent } from 'react';
import './Button.css';
import { useButtonOwner } from './ButtonsOf.tsx';
import { classNames } from './classNames.ts';
import { Spinner } from './Spinner.tsx';
import { useFocusAfterWork } from './useFocusAfterWork.ts';

export interface ButtonLook {
  /**
   * `primary` once per view; `secondary` beside it; `plain` in settings rows; `ghost` for the way
   * out; `danger` in lists. `bare` brings no look at all.
   */
  variant?: 'secondary' | 'primary' | 'ghost' | 'danger' | 'plain' | 'bare';
  size?: 'sm' | 'md' | 'lg';
  className?: string;
}

export interface ButtonProps extends ButtonLook, ComponentProps<'button'> {
  /** Work that the button began is going on: it can't be pressed and shows a spinner. */
  busy?: boolean;
}

export function Button({
  variant = 'secondary',
  size = 'md',
  busy = false,
  className,
  disabled,
  children,
  ref,
  ...rest
}: ButtonProps) {
  const isWorking = busy || rest['aria-busy'] || undefined;
  const button = useFocusAfterWork(Boolean(isWorking || disabled), ref);
  const owner = useButtonOwner();

  return (
    <button
      type="button"
      aria-describedby={owner}
      {...rest}
      ref={button}
      className={buttonClass({ variant, size, className })}
      disabled={disabled || busy}
      aria-busy={isWorking}
    >
      {busy && variant !== 'bare' && <Spinner size={12} />}
      {children}
    </button>
  );
}

/** The classes of a button, for links that look like one. */
export function buttonClass({ variant = 'secondary', size = 'md', className }: ButtonLook = {}) {
  if (variant === 'bare') return className;
  return classNames(
    'qd-btn',
    variant !== 'plain' && `qd-btn--${variant}`,
    size === 'sm' && 'qd-btn--sm',
    // The large size has always been called "md" in the style sheets.
    size === 'lg' && 'qd-btn--md',
    className,
  );
}

/** Disables a button that must keep its focus and tooltip, so that the tooltip can tell why. */
export function disabledClickProps<Target extends Element>(
  disabled: boolean,
  action: (event: MouseEvent<Target>) => void,
) {
  return {
    'aria-disabled': disabled || undefined,
    onClick(event: MouseEvent<Target>) {
      if (disabled) event.preventDefault();
      else action(event);
    },
  };
}
