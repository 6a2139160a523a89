import type { ReactNode } from 'react';
import { useShownKeys, type ShortcutId } from '#app/shortcuts/index.ts';
import { Icon, MenuItem, useWideLayout, type IconName } from '#kit/ui/index.ts';

export interface MenuEntryProps {
  icon?: IconName;
  /** The shortcut that does the same. */
  keys?: ShortcutId;
  /** Why it can't be chosen now. */
  why?: string | false;
  /** What there is to know before choosing it. */
  hint?: string;
  danger?: boolean;
  onSelect: () => void;
  children: ReactNode;
}

/** An item with its keys. What else is to say stands in a tooltip or, on phones, below the name. */
export function MenuEntry({ icon, keys, why, hint, danger, onSelect, children }: MenuEntryProps) {
  const shownKeys = useShownKeys(keys);
  const isPhone = !useWideLayout();
  const note = why || hint;
  return (
    <MenuItem
      icon={icon && <Icon name={icon} />}
      meta={shownKeys}
      danger={danger && !why}
      aria-disabled={why ? true : undefined}
      aria-description={note}
      data-tip={isPhone ? undefined : note}
      onSelect={onSelect}
    >
      {children}
      {isPhone && note && <small aria-hidden>{note}</small>}
    </MenuItem>
  );
}
