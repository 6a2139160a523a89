import { useRef, useState, type KeyboardEvent } from 'react';
import { useLocation } from 'react-router';
import { userDisplayName, userInitial, useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Avatar, classNames, Icon } from '#kit/ui/index.ts';
import { useUnreadCount } from '../notifications/index.ts';
import './AccountMenu.css';
import { accountMenuTexts as texts } from './accountMenuTexts.ts';
import { OpenAccountMenu } from './OpenAccountMenu.tsx';

export interface AccountMenuProps {
  /** Absent where nobody can sign out. */
  onSignOut?: () => void;
}

/** The user, with all that belongs to them and to this computer. */
export function AccountMenu({ onSignOut }: AccountMenuProps) {
  const t = useT();
  const { user } = useWorkspace();
  const { pathname } = useLocation();
  const trigger = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const name = userDisplayName(user, t);
  const unread = useUnreadCount();
  const unreadName = unread === 1 ? texts.accountUnreadOne : texts.accountUnread;

  function openByKey(event: KeyboardEvent): void {
    if (event.key !== 'ArrowUp' || isOpen) return;
    event.preventDefault();
    setOpen(true);
  }

  return (
    <>
      <button
        ref={trigger}
        type="button"
        className={classNames(
          'am-me',
          pathname.startsWith('/settings') && 'on',
          unread > 0 && 'am-news',
        )}
        aria-label={t(unread > 0 ? unreadName : texts.account, { name, n: unread })}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        onKeyDown={openByKey}
      >
        <Avatar initial={userInitial(user, t)} />
        <b className="cut">{name}</b>
        <Icon name="chev" size={12} />
      </button>
      {isOpen && (
        <OpenAccountMenu trigger={trigger} onSignOut={onSignOut} onClose={() => setOpen(false)} />
      )}
    </>
  );
}
