/*
 * Draws the button that puts the sidebar away or back; it holds no state, so whoever renders it
 * passes the state in and does the change.
 */
import { useT } from '#kit/text/useT.ts';
import { classNames, IconButton } from '#kit/ui/index.ts';
import { NEEDS_INPUT } from '../sessions/index.ts';
import { frameTexts } from './frameTexts.ts';

export interface SidebarToggleProps {
  isCollapsed: boolean;
  /** A chat in the sidebar waits for the user. */
  isAsked: boolean;
  onToggle: () => void;
}

export function SidebarToggle({ isCollapsed, isAsked, onToggle }: SidebarToggleProps) {
  const t = useT();
  const name = t(isCollapsed ? frameTexts.expand : frameTexts.collapse);
  // An open sidebar shows the waiting chat itself. Once it is put away, the mark and the longer
  // label have to tell of it.
  const isMarked = isCollapsed && isAsked;
  return (
    <IconButton
      className={classNames('qd-sb-tg', isMarked && 'is-asked')}
      label={isMarked ? `${name} · ${t(NEEDS_INPUT)}` : name}
      icon="sidebar"
      aria-expanded={!isCollapsed}
      onClick={onToggle}
    />
  );
}
