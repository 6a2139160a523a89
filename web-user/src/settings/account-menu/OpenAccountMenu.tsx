/*
 * Renders the opened account menu, anchored to the button in `trigger`, with rows that depend on
 * what the hooks report: the inbox row needs its page, the sign-out row needs a handler, and
 * `updates` decides between the installer offer and the app's own update. The inbox, settings and
 * sign-out rows set `keepOpen` and call `onClose` themselves, so the menu closes before the next
 * step starts. The language row toggles `isPicking` instead, which shows a LanguagePicker beside
 * the menu; its two ways out differ in where the focus lands.
 */
import { useRef, useState, type RefObject } from 'react';
import { useNavigate } from 'react-router';
import { useShellActions } from '#app/shell/index.ts';
import { useShownKeys } from '#app/shortcuts/index.ts';
import { userDisplayName, userInitial, useWorkspace } from '#app/workspace/index.ts';
import { languageCode, LANGUAGES, setLanguage } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import { Avatar, Badge, Icon, Menu, MenuItem, MenuSeparator } from '#kit/ui/index.ts';
import { INBOX_ROUTE, useUnreadCount } from '../notifications/index.ts';
import { useUpdateController } from '../updates/index.ts';
import type { AccountMenuProps } from './AccountMenu.tsx';
import { accountMenuTexts as texts } from './accountMenuTexts.ts';
import { AppearanceRow } from './AppearanceRow.tsx';
import { DesktopDownloadEntry } from './DesktopDownloadEntry.tsx';
import { LanguagePicker } from './LanguagePicker.tsx';
import { UpdateItem } from './UpdateItem.tsx';
import { useDesktopDownload } from './useDesktopDownload.ts';

/**
 * The highest count shown as it is: 99 reads "99", while 100 reads "99+".
 */
const MAX_SHOWN_UNREAD = 99;

interface OpenAccountMenuProps extends AccountMenuProps {
  trigger: RefObject<HTMLButtonElement | null>;
  onClose: () => void;
}

export function OpenAccountMenu({ trigger, onSignOut, onClose }: OpenAccountMenuProps) {
  const t = useT();
  const { user } = useWorkspace();
  const { hasPage } = useShellActions();
  const navigate = useNavigate();
  const settingsKeys = useShownKeys('settings');
  // A value here turns the download hook off, which then returns null, and brings in UpdateItem.
  // The download row and the update row therefore don't appear together.
  const updates = useUpdateController();
  const download = useDesktopDownload(!updates);
  const unread = useUnreadCount();
  const languageItem = useRef<HTMLButtonElement>(null);
  // The picker is rendered as a sibling of the menu, not within it. The same ref goes to the
  // picker as `boxRef` and to the menu in `inside`, which is how the menu learns of that box.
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
          meta={settingsKeys}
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
                // Closes first, as `leaveTo` does, because `keepOpen` leaves the closing to this
                // handler.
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
            // A choice ends the whole menu, so the focus goes back to the button that opened it
            // and not to the language row, which belongs to the menu.
            setLanguage(code);
            onClose();
            trigger.current?.focus();
          }}
          onClose={() => {
            // Leaving without a choice closes the picker alone. The menu stays open, so the focus
            // returns to the row that opened the picker.
            setPicking(false);
            languageItem.current?.focus();
          }}
        />
      )}
    </>
  );
}

/**
 * Shortens the number for the eye but not for screen readers: a count of 120 shows "99+", which is
 * hidden from them, and they read "120 unread".
 */
function UnreadBadge({ count }: { count: number }) {
  const t = useT();
  return (
    <Badge tone="info">
      <span aria-hidden>{count > MAX_SHOWN_UNREAD ? `${MAX_SHOWN_UNREAD}+` : count}</span>
      <span className="sr-only">{t(texts.unread, { n: count })}</span>
    </Badge>
  );
}
