import { NavLink } from 'react-router';
import { useShortcutLabel } from '#app/shortcuts/index.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon } from '#kit/ui/index.ts';
import { shellNavTexts } from './shellNav.ts';

/** The way to a new chat while the sidebar, which has one too, is put away. */
export function NewChatLink() {
  const t = useT();
  const withKeys = useShortcutLabel();
  const label = t(shellNavTexts.newChat);
  return (
    <NavLink
      to="/"
      end
      className={({ isActive }) => classNames('qd-ib', isActive && 'on')}
      aria-label={label}
      data-tip={withKeys(label, 'newChat')}
    >
      <Icon name="edit" />
    </NavLink>
  );
}
