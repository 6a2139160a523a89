import { useEffect, useLayoutEffect, useMemo, useRef, type ReactNode, type RefObject } from 'react';
import { useAppServices } from '../AppServicesProvider.tsx';
import { useCaps } from '../platformHooks.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, lendFocus, useLatest } from '#kit/ui/index.ts';
import './frame.css';
import { frameTexts } from './frameTexts.ts';
import { inertProps } from './inertProps.ts';
import { Rail, type NavItem } from './Rail.tsx';
import { SidebarToggle } from './SidebarToggle.tsx';
import { Titlebar, useTitlebarSlots } from './Titlebar.tsx';
import { TitlebarContext } from './titlebarSlots.tsx';
import { useRestMode } from './useRestMode.ts';
import { useSidebarCollapsed, type SidebarState } from './useSidebarCollapsed.ts';
import { useWindowState } from './useWindowState.ts';

export interface AppFrameProps {
  sidebar: ReactNode;
  nav: readonly NavItem[];
  account: ReactNode;
  /** The page. */
  children: ReactNode;
  /** By default one that this computer remembers. */
  sidebarState?: SidebarState;
  /** The page has no sidebar. What the user has chosen holds again on the next one. */
  sidebarHidden?: boolean;
  /** A chat in the sidebar waits for the user, who may have put it away. */
  isAsked?: boolean;
  /** What takes the place of the sidebar's own buttons while it is put away. */
  collapsedActions?: ReactNode;
  /** Narrow windows: what stands there in place of title bar, rail and sidebar. */
  narrow?: NarrowParts;
}

export interface NarrowParts {
  side: ReactNode;
  toggleSidebar: () => void;
  /** The sidebar lies over the page. */
  isPageCovered: boolean;
}

/**
 * The frame around the signed-in interface.
 *
 *   ┌ title bar (desktop app) ──────────┐
 *   │ rail │ sidebar │ main column      │
 *   └──────┴─────────┴──────────────────┘
 *
 * The page is the same element in narrow windows, so it keeps all it has when a window changes.
 */
export function AppFrame({
  sidebar,
  nav,
  account,
  children,
  sidebarState,
  sidebarHidden = false,
  isAsked = false,
  collapsedActions,
  narrow,
}: AppFrameProps) {
  const t = useT();
  const caps = useCaps();
  const hasTitlebar = caps.hasSystemTitlebar && !narrow;
  const windowState = useWindowState();
  useRestMode(windowState);

  const ownState = useSidebarCollapsed();
  const [isCollapsed, setCollapsed] = sidebarState ?? ownState;
  const frame = useRef<HTMLDivElement>(null);
  const keepFocus = useToggleFocus(frame, isCollapsed);
  function toggleSidebar(): void {
    keepFocus();
    setCollapsed((collapsed) => !collapsed);
  }
  useToggleCommand(narrow?.toggleSidebar ?? (sidebarHidden ? undefined : toggleSidebar));

  const toggle = (
    <SidebarToggle isCollapsed={isCollapsed} isAsked={isAsked} onToggle={toggleSidebar} />
  );

  const [{ page, drawer, end }, slotRefs] = useTitlebarSlots();
  const slots = useMemo(
    () => (hasTitlebar ? { page, drawer, end } : null),
    [hasTitlebar, page, drawer, end],
  );
  const isOff = isCollapsed || sidebarHidden;
  const isPutAway = isCollapsed && !sidebarHidden && !narrow;

  return (
    <div
      ref={frame}
      className="qd-shell"
      data-chrome={narrow ? 'none' : hasTitlebar ? 'titlebar' : 'rail'}
      data-sb={isOff ? 'off' : 'on'}
      data-sb-page={sidebarHidden ? 'none' : undefined}
    >
      {hasTitlebar && (
        <Titlebar windowState={windowState} slotRefs={slotRefs}>
          {!sidebarHidden && toggle}
          {isPutAway && collapsedActions}
        </Titlebar>
      )}
      {!narrow && <Rail items={nav} account={account} />}
      <div className="qd-body">
        {narrow ? (
          narrow.side
        ) : (
          <aside className="qd-side" aria-label={t(frameTexts.sidebar)} {...inertProps(isOff)}>
            {/* Behind it stand more than a hundred stops. */}
            <Button
              className="qd-skip"
              onClick={() => {
                const page = frame.current?.querySelector('main');
                if (page) lendFocus(page);
              }}
            >
              {t(frameTexts.skip)}
            </Button>
            {!hasTitlebar && <div className="qd-side-tg">{toggle}</div>}
            {sidebar}
          </aside>
        )}
        {!hasTitlebar && isPutAway && (
          <div className="qd-sb-open">
            {toggle}
            {collapsedActions}
          </div>
        )}
        <main className="qd-main" {...inertProps(narrow?.isPageCovered === true)}>
          <TitlebarContext value={slots}>{children}</TitlebarContext>
        </main>
      </div>
    </div>
  );
}

/** Offers the toggle in the command menu and by its keys, where there is a sidebar. */
function useToggleCommand(toggle: (() => void) | undefined): void {
  const t = useT();
  const { commands, shortcuts } = useAppServices().registries;
  const latestToggle = useLatest(toggle);

  useEffect(() => {
    const id = 'shell.toggleSidebar';
    const removeCommand = commands.register({
      id,
      label: t(frameTexts.toggle),
      group: 'view',
      enabled: () => latestToggle.current !== undefined,
      run: () => latestToggle.current?.(),
    });
    const removeShortcut = shortcuts.register({
      id,
      keys: 'mod+\\',
      command: id,
      scope: 'global',
      menu: true,
    });
    return () => {
      removeShortcut();
      removeCommand();
    };
  }, [commands, shortcuts, t, latestToggle]);
}

/**
 * The toggle stands elsewhere once the sidebar is put away or back. Returns what to call before a
 * change, so that the focus goes with it, also from what is put away.
 */
function useToggleFocus(frame: RefObject<HTMLElement | null>, isCollapsed: boolean): () => void {
  const isMoving = useRef(false);
  useLayoutEffect(() => {
    if (!isMoving.current) return;
    isMoving.current = false;
    const place = isCollapsed ? '.qd-sb-open' : '.qd-side-tg';
    frame.current?.querySelector<HTMLElement>(`:is(${place}, .qd-tb) .qd-sb-tg`)?.focus();
  }, [frame, isCollapsed]);

  return () => {
    isMoving.current = Boolean(document.activeElement?.closest('.qd-sb-tg, .qd-side'));
  };
}
