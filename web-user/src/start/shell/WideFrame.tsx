import type { ReactNode } from 'react';
import { useLocation } from 'react-router';
import type { HasPage } from '../features/findPage.ts';
import { AppFrame, type SidebarState } from '#app/frame/index.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames } from '#kit/ui/index.ts';
import { NewChatLink } from './NewChatLink.tsx';
import { isChatPage, RAIL_ENTRIES, SHELL_NAV_TEXT, showsSidebar } from './shellNav.ts';

export interface WideFrameProps {
  hasPage: HasPage;
  sidebarState: SidebarState;
  className?: string;
  children: ReactNode;
}

/** The shell of wide windows. */
export function WideFrame({ hasPage, sidebarState, className, children }: WideFrameProps) {
  const t = useT();
  const { pathname } = useLocation();
  const nav = RAIL_ENTRIES.filter(({ to }) => hasPage(to)).map(({ id, icon, to }) => ({
    id,
    icon,
    to,
    label: t(SHELL_NAV_TEXT[id]),
    // Every chat belongs to the first entry.
    isActive: to === '/' ? isChatPage : undefined,
  }));
  return (
    <div className={classNames('app', 'app--shell', className)}>
      <AppFrame
        sidebar={null}
        nav={nav}
        account={null}
        sidebarState={sidebarState}
        sidebarHidden={!showsSidebar(pathname)}
        collapsedActions={hasPage('/') && <NewChatLink />}
      >
        {children}
      </AppFrame>
    </div>
  );
}
