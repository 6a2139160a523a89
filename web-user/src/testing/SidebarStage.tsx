/*
 * Nests the providers that sidebar code reads from, with the children innermost. The services and
 * the platform both come from the one `app`. Workspace and shell are small objects cast to their
 * full types, so a field missing from them compiles but is undefined when read.
 */
import type { ReactNode } from 'react';
import { MemoryRouter } from 'react-router';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { SidebarSyncProvider } from '#app/session-lists/index.ts';
import { ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import { WorkspaceContext, type WorkspaceState } from '#app/workspace/workspaceContext.ts';
import { ToastBridge, type PushToast } from '#kit/ui/index.ts';

export interface SidebarStageProps {
  app: AppServices;
  toast?: PushToast;
  shell?: Partial<ShellValue>;
  /** The page that is open. */
  path?: string;
  children: ReactNode;
}

const nothing = () => {};
const settled = async () => {};
const workspace = {
  ...{ user: { user_id: 'u1' }, workspace: { workspace_id: 'w1' }, env: null },
  plan: { reload: settled },
};

/** What the signed-in app has around its sidebar, for a sidebar alone. */
export function SidebarStage(props: SidebarStageProps) {
  const { app, toast = nothing, shell, path = '/', children } = props;
  // `toast` goes into the shell as well as to `ToastBridge`, so both ways of showing a message end
  // in the same function, unless `shell` brings its own `showToast`.
  const shellValue = {
    ...{ projects: { reload: settled }, reloadSessions: settled, bumpActionTick: nothing },
    ...{ showToast: toast, hasPage: () => true },
    ...shell,
  };
  // The router reads `initialEntries` only when it mounts, so drawing again with another `path`
  // doesn't navigate.
  return (
    <MemoryRouter initialEntries={[path]}>
      <PlatformProvider platform={app.platform}>
        <AppServicesProvider value={app}>
          <WorkspaceContext value={workspace as unknown as WorkspaceState}>
            <ShellContextProvider value={shellValue as unknown as ShellValue}>
              <ToastBridge push={toast}>
                <SidebarSyncProvider workspaceId="w1" legacySeen={() => ({})}>
                  {children}
                </SidebarSyncProvider>
              </ToastBridge>
            </ShellContextProvider>
          </WorkspaceContext>
        </AppServicesProvider>
      </PlatformProvider>
    </MemoryRouter>
  );
}
