import { useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useShell } from '#app/shell/index.ts';
import { primaryShortcutLabel, useShortcutEnv } from '#app/shortcuts/index.ts';
import { userDisplayName, userInitial, useWorkspace } from '#app/workspace/index.ts';
import { webSiteConfig } from '#kit/text/brand.ts';
import { languageCode, LANGUAGES, setLanguage } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import { Avatar, Badge, classNames, Icon, Menu, MenuItem, MenuSeparator } from '#kit/ui/index.ts';
import './AccountMenu.css';
import { accountMenuTexts as texts } from './accountMenuTexts.ts';
import { AppearanceRow } from './AppearanceRow.tsx';
import { DesktopDownloadEntry } from './DesktopDownloadEntry.tsx';
import {
  desktopInstallerLinks,
  detectDesktopOs,
  type DesktopVisitor,
  type InstallerLinks,
} from './desktopDownload.ts';
import {
  isReadyToInstall,
  updateItemState,
  useUpdateController,
  useVersionLabel,
} from '../updates/index.ts';
import { INBOX_ROUTE, useUnreadCount } from '../notifications/index.ts';
import { LanguagePicker } from './LanguagePicker.tsx';

const MAX_SHOWN_UNREAD = 99;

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

interface UpdateItemProps extends NonNullable<ReturnType<typeof useUpdateController>> {
  onClose: () => void;
}

interface DesktopDownload {
  dmg: InstallerLinks | null;
  os: DesktopVisitor | null;
}

interface OpenAccountMenuProps extends AccountMenuProps {
  trigger: React.RefObject<HTMLButtonElement | null>;
  onClose: () => void;
}

function OpenAccountMenu({ trigger, onSignOut, onClose }: OpenAccountMenuProps) {
  const t = useT();
  const { user } = useWorkspace();
  const { hasPage } = useShell();
  const navigate = useNavigate();
  const { os, web } = useShortcutEnv();
  const updates = useUpdateController();
  const download = useDesktopDownload(!updates);
  const unread = useUnreadCount();
  const languageItem = useRef<HTMLButtonElement>(null);
  const picker = useRef<HTMLDivElement>(null);
  const [isPicking, setPicking] = useState(false);

  /** Leaves the focus to the page that opens. */
  function leaveTo(path: string): void {
    onClose();
    void navigate(path);
  }

  return (
    <>
      <Menu
        open
        onClose={onClose}
        anchor={trigger}
        label={t(texts.menu)}
        side="up"
        autoFocus
        inside={[picker]}
        className="am-menu"
        header={
          <div className="am-head">
            <Avatar initial={userInitial(user, t)} />
            <span>
              <b className="cut">{userDisplayName(user, t)}</b>
              {user.email && <small className="cut">{user.email}</small>}
            </span>
          </div>
        }
      >
        {download && <DesktopDownloadEntry {...download} onPicked={onClose} />}
        <MenuSeparator />
        {hasPage(INBOX_ROUTE) && (
          <MenuItem
            icon={<Icon name="bell" />}
            meta={unread > 0 && <UnreadBadge count={unread} />}
            keepOpen
            onSelect={() => leaveTo(INBOX_ROUTE)}
          >
            {t(texts.notifications)}
          </MenuItem>
        )}
        <MenuItem
          icon={<Icon name="settings" />}
          meta={primaryShortcutLabel('settings', web, os) || undefined}
          keepOpen
          onSelect={() => leaveTo('/settings')}
        >
          {t(texts.settings)}
        </MenuItem>
        <MenuSeparator />
        <MenuItem
          ref={languageItem}
          icon={<Icon name="globe" />}
          meta={
            <span className="am-lang">
              {LANGUAGES.find(({ code }) => code === languageCode())?.name}
              <Icon name="chev" size={14} />
            </span>
          }
          keepOpen
          aria-haspopup="dialog"
          aria-expanded={isPicking}
          onSelect={() => setPicking(!isPicking)}
        >
          {t(texts.language)}
        </MenuItem>
        <AppearanceRow />
        {updates && <UpdateItem {...updates} onClose={onClose} />}
        {onSignOut && (
          <>
            <MenuSeparator />
            <MenuItem
              icon={<Icon name="logout" />}
              danger="text"
              keepOpen
              onSelect={() => {
                onClose();
                onSignOut();
              }}
            >
              {t(texts.signOut)}
            </MenuItem>
          </>
        )}
      </Menu>
      {isPicking && (
        <LanguagePicker
          anchor={languageItem}
          boxRef={picker}
          onPick={(code) => {
            setLanguage(code);
            onClose();
            trigger.current?.focus();
          }}
          onClose={() => {
            setPicking(false);
            languageItem.current?.focus();
          }}
        />
      )}
    </>
  );
}

function UnreadBadge({ count }: { count: number }) {
  const t = useT();
  return (
    <Badge tone="info">
      <span aria-hidden>{count > MAX_SHOWN_UNREAD ? `${MAX_SHOWN_UNREAD}+` : count}</span>
      <span className="sr-only">{t(texts.unread, { n: count })}</span>
    </Badge>
  );
}

function UpdateItem({ ctl, snap, onClose }: UpdateItemProps) {
  const t = useT();
  const { status, restarting } = snap;
  const { label, meta, tip, icon, busy } = updateItemState(status, useVersionLabel(), t, {
    restarting,
  });

  function takeNextStep(): void {
    // What comes next is a question about the restart.
    if (isReadyToInstall(status)) onClose();
    // A failure shows as the new state of the update.
    void ctl.go().catch(() => undefined);
  }

  return (
    <MenuItem
      icon={<Icon name={icon} />}
      meta={meta}
      title={tip}
      keepOpen
      aria-busy={busy}
      aria-disabled={busy}
      onSelect={takeNextStep}
    >
      {label}
    </MenuItem>
  );
}

/** What the browser's visitor could download. Nothing for an app that updates itself. */
function useDesktopDownload(isWanted: boolean): DesktopDownload | null {
  const isOffered = isWanted && webSiteConfig().desktopDownload;
  const [dmg] = useState(() => (isOffered ? desktopInstallerLinks() : null));
  const [os, setOs] = useState<DesktopVisitor | null>(null);
  useEffect(() => {
    if (!dmg) return undefined;
    let isOpen = true;
    void detectDesktopOs().then((visitor) => {
      if (isOpen) setOs(visitor);
    });
    return () => {
      isOpen = false;
    };
  }, [dmg]);
  return isOffered ? { dmg, os } : null;
}
