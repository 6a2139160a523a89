import { useRef, type ReactNode } from 'react';
import { useLocation } from 'react-router';
import { AppFrame, type SidebarState } from '#app/frame/index.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames } from '#kit/ui/index.ts';
import { useIsAsked, type HasPage } from '#app/shell/index.ts';
import { NarrowSide } from './NarrowSide.tsx';
import { NewChatLink } from './NewChatLink.tsx';
import { isChatPage, RAIL_ENTRIES, shellNavTexts, showsSidebar } from './shellNav.ts';
import { useFocusInNewPage } from './useFocusInNewPage.ts';
import type { SideDrawer } from './useSideDrawer.ts';

export interface ShellFrameProps {
  isWide: boolean;
  hasPage: HasPage;
  /** Of wide windows. */
  sidebarState: SidebarState;
  /** The sidebar of narrow ones. */
  drawer: SideDrawer;
  /** The list of chats. */
  sidebar: ReactNode;
  /** The user, with the ways to what belongs to them. */
  account: ReactNode;
  className?: string;
  children: ReactNode;
}

/** The frame around the pages, with the ways to them and to every chat. */
export function ShellFrame(props: ShellFrameProps) {
  const { isWide, hasPage, sidebarState, drawer, sidebar, account, className, children } = props;
  const t = useT();
  const { pathname } = useLocation();
  const frame = useRef<HTMLDivElement>(null);
  useFocusInNewPage(frame, pathname);
  const nav = RAIL_ENTRIES.filter(({ to }) => hasPage(to)).map(({ id, icon, to, bottom }) => ({
    id,
    icon,
    to,
    bottom,
    label: t(shellNavTexts[id]),
    // Every chat belongs to the first entry.
    isActive: to === '/' ? isChatPage : undefined,
  }));
  const narrow = {
    side: (
      <NarrowSide hasPage={hasPage} drawer={drawer} account={account}>
        {sidebar}
      </NarrowSide>
    ),
    toggleSidebar: drawer.toggle,
    isPageCovered: drawer.isOpen,
  };
  return (
    <div
      ref={frame}
      className={classNames(
        'app',
        isWide && 'app--shell',
        !isWide && drawer.isHidden && 'sb-off',
        !isWide && drawer.isOpen && 'drawer-open',
        className,
      )}
    >
      <AppFrame
        sidebar={sidebar}
        nav={nav}
        account={account}
        sidebarState={sidebarState}
        sidebarHidden={!showsSidebar(pathname)}
        isAsked={useIsAsked()}
        collapsedActions={hasPage('/') && <NewChatLink />}
        narrow={isWide ? undefined : narrow}
      >
        {children}
      </AppFrame>
    </div>
  );
}
