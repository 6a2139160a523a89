import type { ComponentProps, ReactElement } from 'react';
import { useButtonOwner } from './ButtonsOf.tsx';
import { classNames } from './classNames.ts';
import './IconButton.css';
import { Icon } from './icons/Icon.tsx';
import type { IconName } from './icons/icons.ts';
import { useFocusAfterWork } from './useFocusAfterWork.ts';

export interface IconButtonProps extends ComponentProps<'button'> {
  /** Names the button for assistive technology, and in its tooltip. */
  label: string;
  icon?: IconName | ReactElement;
  size?: 'sm' | 'md';
  shape?: 'square' | 'round';
  tone?: 'danger';
  danger?: boolean;
  /** Where the tooltip stands: below by default. `false` shows none, and `data-tip` other words. */
  tip?: boolean | 'up' | 'right';
  /** A second line in the tooltip. */
  tipSub?: string;
  pressed?: boolean;
  busy?: boolean;
}

export function IconButton({
  label,
  icon,
  size = 'md',
  shape = 'square',
  tone,
  danger = tone === 'danger',
  tip = true,
  tipSub,
  pressed,
  busy = false,
  className,
  disabled,
  children,
  title,
  ref,
  ...rest
}: IconButtonProps) {
  const isWorking = busy || rest['aria-busy'] || undefined;
  const button = useFocusAfterWork(Boolean(isWorking || disabled), ref);
  if (!label.trim()) console.error('IconButton 需要非空的 label（可访问名称）');
  const owner = useButtonOwner();
  const shared = {
    type: 'button',
    'aria-describedby': owner,
    ...rest,
    ref: button,
    disabled: disabled || busy,
    'aria-label': label,
    'aria-pressed': pressed,
    'aria-busy': isWorking,
  } as const;

  // A drawing of the caller's own as the button's content: no look and no tooltip of the kit.
  if (icon === undefined && children !== undefined) {
    return (
      <button
        {...shared}
        className={classNames('sp-ib', danger && 'sp-ib--danger', className)}
        title={title ?? label}
      >
        {children}
      </button>
    );
  }

  return (
    <button
      data-tip={tip === false ? undefined : label}
      data-tip-sub={tip === false ? undefined : tipSub}
      {...shared}
      className={classNames(
        'qd-ib',
        size === 'sm' && 'qd-ib--sm',
        shape === 'round' && 'qd-ib--round',
        danger && 'qd-ib--danger',
        tip === 'up' && 'tip-up',
        tip === 'right' && 'tip-r',
        className,
      )}
      title={title}
    >
      {busy ? <Icon name="loader" /> : typeof icon === 'string' ? <Icon name={icon} /> : icon}
    </button>
  );
}
