import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { SELECT_EVENT } from './menuItems.ts';

export interface MenuItemProps extends Omit<ComponentProps<'button'>, 'onSelect'> {
  icon?: ReactNode;
  /** Stands at the end: a count or the keys. */
  meta?: ReactNode;
  /** `text` colours the words alone, not the highlight. */
  danger?: boolean | 'text';
  /** Runs after the menu has closed. */
  onSelect?: () => void;
  keepOpen?: boolean;
}

/** An item of a `Menu`. Give it role and `aria-checked` to make it a choice. */
export function MenuItem({
  icon,
  meta,
  danger,
  onSelect,
  keepOpen,
  className,
  onClick,
  children,
  ...rest
}: MenuItemProps) {
  function choose(event: MouseEvent<HTMLButtonElement>): void {
    if (rest['aria-disabled'] === true || rest['aria-disabled'] === 'true') return;
    onClick?.(event);
    if (event.defaultPrevented) return;
    if (!keepOpen) event.currentTarget.dispatchEvent(new Event(SELECT_EVENT, { bubbles: true }));
    onSelect?.();
  }

  return (
    <button
      type="button"
      role="menuitem"
      tabIndex={-1}
      {...rest}
      className={classNames(
        'qd-mi',
        danger && 'danger',
        danger === 'text' && 'danger-text',
        className,
      )}
      onClick={choose}
    >
      {icon}
      <span className="lb">{children}</span>
      {meta !== undefined && <span className="mt">{meta}</span>}
    </button>
  );
}

export interface MenuSectionProps {
  /** The title of the whole menu. */
  head?: boolean;
  children: ReactNode;
}

export function MenuSection({ head, children }: MenuSectionProps) {
  return (
    <div className={classNames('qd-menu-sec', head && 'qd-menu-title')} role="presentation">
      {children}
    </div>
  );
}

export function MenuSeparator() {
  return <div className="qd-menu-hr" role="separator" />;
}
