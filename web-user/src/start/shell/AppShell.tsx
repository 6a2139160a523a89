import { useMemo, useRef, type ReactNode } from 'react';
import { useLocation, useMatch } from 'react-router';
import type { Feature, SplitHandle } from '#app/feature.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useCaps } from '#app/platformHooks.ts';
import { useSignOut } from '#app/useSignOut.tsx';
import { hasSettingsPane, useSettingsPanes } from '#app/settings-bridge/index.ts';
import { createPageFinder } from '../features/findPage.ts';
import { FeatureShellInners } from '../features/nesting.tsx';
import { useSidebarCollapsed } from '#app/frame/index.ts';
import { useSidebarSync } from '#app/session-lists/index.ts';
import { greetingScope, useGreetingActivity } from '#session/new-task/greeting/index.ts';
import { classNames, ToastBridge, useReducedMotion, useWideLayout } from '#kit/ui/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { OpenChatCommands } from './commands/OpenChatCommands.tsx';
import { useShellCommands } from './commands/useShellCommands.ts';
import {
  newestSessions,
  ShellContextProvider,
  useShellData,
  type ShellValue,
} from '#app/shell/index.ts';
import './shell.css';
import { DocumentTitle } from './DocumentTitle.tsx';
import { showsSidebar } from './shellNav.ts';
import { ShellFrame } from './ShellFrame.tsx';
import { ShellSidebar } from './ShellSidebar.tsx';
import { ShellToast } from './ShellToast.tsx';
import { useNewProject } from './new-project/useNewProject.tsx';
import { useSessionSheets } from './useSessionSheets.tsx';
import { AccountMenu } from '#settings/account-menu/index.ts';
import { UpdateButton } from '#settings/updates/index.ts';
import { useSidebarSearch } from '#sidebar/search/index.ts';
import { useSettingsEscape } from './useSettingsEscape.ts';
import { useSideDrawer } from './useSideDrawer.ts';

export interface AppShellProps {
  features?: readonly Feature[];
  /** The page. */
  children: ReactNode;
}

/** What surrounds every page of the signed-in interface, and what all of them share. */
export function AppShell({ features, children }: AppShellProps) {
  const shell = useShellData(useSidebarSync());
  const { toasts, clearToast, pushToast, showToast, settingsWeb, exitSettings } = shell;
  useSettingsEscape(settingsWeb, exitSettings);

  const { user, workspace } = useWorkspace();
  const { user_id: userId } = user;
  useGreetingActivity(greetingScope(userId, workspace.workspace_id));
  const { sessions } = shell;
  const { platform, registries } = useAppServices();
  const { commands } = registries;
  const openId = useMatch('/sessions/:sessionId')?.params.sessionId;

  const isWide = useWideLayout();
  const sidebarState = useSidebarCollapsed();
  const [isCollapsed, setCollapsed] = sidebarState;
  const drawer = useSideDrawer();
  const hasSidebar = showsSidebar(useLocation().pathname);
  const isSidebarInView = isWide ? hasSidebar && !isCollapsed : drawer.isOpen;

  const panes = useSettingsPanes();
  const hasPage = useMemo(
    () => createPageFinder(features, (paneId) => hasSettingsPane(panes, paneId)),
    [features, panes],
  );
  const splitRef = useRef<SplitHandle>(null);
  const inSplit = () => (splitRef.current?.view.n ?? 0) > 0;
  const search = useSidebarSearch();
  function openSearch(): void {
    if (isWide) setCollapsed(false);
    else drawer.open();
    search.open();
  }
  const { element: newProjectSheet, openNewProject } = useNewProject(drawer.close);
  const hasChats = hasPage('/sessions/any');
  useShellCommands({
    openId,
    listChats: () => newestSessions(sessions.getState().lists),
    panes,
    hasPage,
    toggleSidebar:
      isWide && !hasSidebar ? undefined : () => commands.get('shell.toggleSidebar')?.run(),
    toast: showToast,
    openSearch: hasChats ? openSearch : undefined,
    openNewProject,
    inSplit,
  });

  const { element: sessionSheets, ...sheets } = useSessionSheets(openNewProject);
  /** The drawer makes way, so the user doesn't see the new name in the list. */
  const renameSession: ShellValue['renameSession'] = (session, options) => {
    drawer.close();
    sheets.renameSession(session, drawer.isOpen ? undefined : options);
  };
  const shared = {
    ...shell,
    ...sheets,
    renameSession,
    openNewProject,
    openDrawer: drawer.open,
    hasPage,
  };

  const signOut = useSignOut();
  const { isClient } = useCaps();
  const hasMotion = !useReducedMotion();
  const className = classNames(settingsWeb && 'st-web', !isClient && hasMotion && 'st-anim');
  return (
    <ShellContextProvider value={shared}>
      <ToastBridge push={pushToast}>
        <FeatureShellInners features={features} shell={{ userId, sessions, splitRef }}>
          <ShellFrame
            className={className}
            isWide={isWide}
            hasPage={hasPage}
            sidebarState={sidebarState}
            drawer={drawer}
            sidebar={
              hasChats && (
                <ShellSidebar
                  hasPage={hasPage}
                  openNewProject={openNewProject}
                  search={search.opener}
                  isInView={isSidebarInView}
                />
              )
            }
            account={
              <>
                <UpdateButton />
                <AccountMenu onSignOut={platform.canSignOut ? signOut : undefined} />
              </>
            }
          >
            {children}
          </ShellFrame>
          <DocumentTitle />
          <OpenChatCommands openId={openId} hasPage={hasPage} inSplit={inSplit} />
          {sessionSheets}
          {newProjectSheet}
          {search.element}
          <ShellToast toasts={toasts} onClose={clearToast} />
        </FeatureShellInners>
      </ToastBridge>
    </ShellContextProvider>
  );
}
