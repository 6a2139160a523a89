/*
 * Builds the menu of one chat, for a row in a list as well as for the chat's own page. It follows
 * the chat in the store and derives from its state which entries appear, which are turned off and
 * how they are named. Most operations go through run to the session commands, while renaming and
 * moving are passed to the shell. What the open page alone can offer, such as a side chat, timers
 * or the Markdown text, comes in through extras, and those entries are missing or turned off
 * without it.
 */
import type { Session } from '@qd/contracts/session.ts';
import { selectSession } from '@qd/core/stores/sessions.ts';
import type { ReactNode, RefObject } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import {
  moveContext,
  moveEntryState,
  sidebarTexts,
  useSidebarSync,
  useChatTitle,
} from '#app/session-lists/index.ts';
import { activeRunStates } from '#app/sessions/sessionState.ts';
import { useShellActions, type SessionMenuExtras } from '#app/shell/index.ts';
import { SlotHost } from '#app/slots/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import {
  AnyText,
  Menu,
  MenuSection,
  MenuSeparator,
  useToast,
  useWideLayout,
  type IconName,
} from '#kit/ui/index.ts';
import { CopyItems } from './CopyItems.tsx';
import { exportSessionShare, isExportableSession } from './exportSession.ts';
import { ForkItems } from './ForkItems.tsx';
import { MenuEntry } from './MenuEntry.tsx';
import { sessionMenuTexts as texts } from './sessionMenuTexts.ts';
import { useSessionCommands, type SessionOperation } from './useSessionCommands.ts';

export interface SessionMenuProps {
  session: Session;
  /** The button or row that it belongs to. It gets the focus back. */
  anchor: RefObject<HTMLElement | null>;
  /** Where the pointer was at a right click, which opens the menu in the desktop app alone. */
  at?: { x: number; y: number };
  /** Given by the page of the chat, if that is open. */
  extras?: SessionMenuExtras;
  /** Opened in a list, which shows by itself what becomes of the chat. */
  isInList?: boolean;
  onClose: () => void;
}

/** All that can be done with one chat. */
export function SessionMenu({ session: given, onClose, ...props }: SessionMenuProps) {
  const { anchor, at, extras, isInList } = props;
  const t = useT();
  const { caps, slots } = usePlatform();
  const { stores } = useAppServices();
  // The store's copy keeps labels such as Pin or Unpin up to date while the menu is open. The
  // given one stands in when the store doesn't hold the chat.
  const session = useStore(stores.sessions, selectSession(given.session_id)) ?? given;
  // Being a key of the record is what counts as unread, whatever the value. A test of the value
  // would miss an entry of 0.
  const isUnread = useStore(stores.sidebar, ({ unreadBySession }) =>
    Object.hasOwn(unreadBySession, session.session_id),
  );
  const { renameSession, moveSession } = useShellActions();
  // Null leaves the entry for moving out altogether. Anything else is passed on as its reason: a
  // text turns the entry off, and an empty or false value leaves it usable.
  const moveState = moveEntryState(session, moveContext(useSidebarSync(), stores), t);
  const commands = useSessionCommands(isInList ? sidebarTexts.failed : undefined);
  const title = useChatTitle()(session);
  const isPhone = !useWideLayout();
  // Covers more than running: a chat that waits for an approval counts too, and can't be deleted
  // until its task has ended.
  const isRunning = activeRunStates.includes(session.state);
  // Starts the operation without waiting for it, so entries can use it directly as their handler.
  const run = (operation: SessionOperation) => void commands.runSessionAction(session, operation);

  return (
    <Menu
      open
      onClose={onClose}
      anchor={anchor}
      at={at}
      align="end"
      autoFocus
      label={t(sidebarTexts.moreOf, { title })}
      header={
        isPhone && (
          <MenuSection head>
            <AnyText>{title}</AnyText>
          </MenuSection>
        )
      }
    >
      {isPhone && extras && <BarItems bar={anchor.current?.closest('.head')} />}
      <MenuEntry
        icon="edit"
        keys="rename"
        onSelect={extras?.onRename ?? (() => renameSession(session, { isInView: isInList }))}
      >
        {t(sidebarTexts.rename)}
      </MenuEntry>
      <MenuEntry
        icon="pin"
        keys="pin"
        onSelect={() => run(session.pinned ? 'session.Unpin' : 'session.Pin')}
      >
        {t(session.pinned ? sidebarTexts.unpin : sidebarTexts.pin)}
      </MenuEntry>
      <MenuEntry icon="mail" keys="read" onSelect={() => commands.toggleRead(session)}>
        {t(isUnread ? sidebarTexts.markRead : sidebarTexts.markUnread)}
      </MenuEntry>
      <MenuSeparator />

      {extras?.onSideChat && (
        <MenuEntry icon="side-chat" keys="sideChat" onSelect={extras.onSideChat}>
          {t(texts.sideChat)}
        </MenuEntry>
      )}
      <ForkItems session={session} extras={extras} onNewHere={() => run('session.Fork')} />
      <CopyItems
        session={session}
        hasMarkdown={extras?.markdown !== undefined}
        onCopy={(kind) => void commands.copySessionText(session, kind, extras?.markdown)}
      />
      {moveState !== null && (
        <MenuEntry icon="folder" why={moveState} onSelect={() => moveSession({ session, anchor })}>
          {t(texts.move)}
        </MenuEntry>
      )}
      {!caps.isClient && (
        <MenuEntry icon="ext" onSelect={() => commands.openInNewTab(session)}>
          {t(texts.openTab)}
        </MenuEntry>
      )}
      {slots.sessionMenuItems?.(session, onClose) as ReactNode}
      <SlotHost name="session.menuItems" props={{ session, close: onClose }} />
      {isExportableSession(session) && <ExportSessionItem id={session.session_id} />}
      {extras?.onTimers && (
        <MenuEntry icon="timer" onSelect={extras.onTimers}>
          {t(texts.timers)}
        </MenuEntry>
      )}
      <MenuSeparator />

      <ArchiveItem session={session} run={run} />
      <MenuEntry
        icon="trash"
        danger
        why={isRunning && t(texts.removeLater)}
        onSelect={() => run('session.Delete')}
      >
        {t(texts.remove)}
      </MenuEntry>
    </Menu>
  );
}

/** The buttons for which the top bar of a phone has no room. */
function BarItems({ bar }: { bar: Element | null | undefined }) {
  // Without a bar the list is empty. The buttons are looked up at rendering, and each entry clicks
  // the original, so what a button does stays defined in the bar alone. The data-phone-row value
  // serves as both key and icon name, hence it must be unique and name an icon.
  const buttons = [...(bar?.querySelectorAll<HTMLElement>('[data-phone-row]') ?? [])];
  // Returns before the separator, which would otherwise open the menu with a line above nothing.
  if (buttons.length === 0) return null;
  return (
    <>
      {buttons.map((button) => (
        <MenuEntry
          key={button.dataset.phoneRow}
          icon={button.dataset.phoneRow as IconName}
          onSelect={() => button.click()}
        >
          {button.ariaLabel}
        </MenuEntry>
      ))}
      <MenuSeparator />
    </>
  );
}

interface ArchiveItemProps {
  session: Session;
  run: (operation: SessionOperation) => void;
}

/** Into the archive, or out of it unless the chat's project is gone. */
function ArchiveItem({ session: { state, project_id: home }, run }: ArchiveItemProps) {
  const t = useT();
  const { projects } = useShellActions();
  // A deleted chat can be neither archived nor restored, so it gets no entry.
  if (state === 'deleted') return null;
  if (state !== 'archived') {
    return (
      <MenuEntry icon="archive" keys="archive" onSelect={() => run('session.Archive')}>
        {t(sidebarTexts.archive)}
      </MenuEntry>
    );
  }
  // True only if the chat names a project and the loaded list lacks it. A chat without a project
  // passes, and so does any chat while the projects haven't loaded. A list that has loaded empty
  // counts as lacking it, since every() holds for an empty array.
  const isHomeless = home && projects.data?.every(({ project_id }) => project_id !== home);
  return (
    <MenuEntry
      icon="archive"
      why={isHomeless ? t(sidebarTexts.moveNoProject) : undefined}
      onSelect={() => run('session.Restore')}
    >
      {t(sidebarTexts.restore)}
    </MenuEntry>
  );
}

/**
 * Kept apart from the menu's other commands, as it reports in two steps: one toast at the start,
 * and another with the file's name or the error.
 */
function ExportSessionItem({ id }: { id: string }) {
  const t = useT();
  const { api } = useAppServices();
  const toast = useToast();

  async function save(): Promise<void> {
    toast(t(texts.exporting));
    try {
      // The name is that of the exported file, so the toast reads "Exported tea.cshare" for
      // example. It comes only once the export has resolved; a rejection skips it and leads to the
      // error toast.
      toast(t(texts.exported, { name: await exportSessionShare(api.call, id) }));
    } catch (error) {
      toast(t(texts.exportFailed, { err: uiErrorText(error) }), { error: true });
    }
  }
  return (
    <MenuEntry icon="download" onSelect={() => void save()}>
      {t(texts.export)}
    </MenuEntry>
  );
}
