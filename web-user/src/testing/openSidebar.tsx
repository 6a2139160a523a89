import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { act, render } from '@testing-library/react';
import { MemoryRouter, useLocation } from 'react-router';
import { vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { SidebarSyncProvider } from '#app/session-lists/index.ts';
import { ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import { WorkspaceContext, type WorkspaceState } from '#app/workspace/workspaceContext.ts';
import { ToastBridge } from '#kit/ui/index.ts';
import { SidebarBody, type SidebarBodyProps } from '#sidebar/list/index.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from './fakeSessionApp.ts';

export interface OpenSidebarOptions extends Partial<SidebarBodyProps>, FakeSessionAppOptions {
  sessions?: readonly Session[];
  projects?: readonly Project[];
  /** The service answers nothing until that is changed. */
  isDown?: boolean;
}

/** The whole sidebar of a user with these projects and chats. */
export async function openSidebar(options: OpenSidebarOptions = {}) {
  const { answers, cached, sessions = [], isDown = false, ...rest } = options;
  const { projects = [{ project_id: 'p1', name: 'Harbor' }], ...props } = rest;
  const service = { isDown, sessions };
  function answer(give: () => object) {
    return async () => {
      if (service.isDown) throw new Error('No connection');
      return give();
    };
  }
  const fake = startFakeSessionApp({
    cached,
    answers: {
      'project.ListProjects': answer(() => ({ projects })),
      'session.ListRecentSessions': answer(() => ({ sessions: service.sessions })),
      ...answers,
    },
  });
  const { app } = fake;
  app.platform.confirm = vi.fn(async () => true);
  const toast = vi.fn();
  const workspace = { user: { user_id: 'u1' }, workspace: { workspace_id: 'w1' }, env: null };
  const shell = {
    ...{ projects: { reload: async () => {} }, reloadSessions: async () => {} },
    ...{ bumpActionTick: () => {}, showToast: toast, pendingNew: null },
  };
  let path = '';
  function Path() {
    path = useLocation().pathname;
    return null;
  }

  render(
    <MemoryRouter>
      <PlatformProvider platform={app.platform}>
        <AppServicesProvider value={app}>
          <WorkspaceContext value={workspace as unknown as WorkspaceState}>
            <ShellContextProvider value={shell as unknown as ShellValue}>
              <ToastBridge push={toast}>
                <SidebarSyncProvider workspaceId="w1" legacySeen={() => ({})}>
                  <Path />
                  <SidebarBody hasPage={hasEveryPage} {...props} />
                </SidebarSyncProvider>
              </ToastBridge>
            </ShellContextProvider>
          </WorkspaceContext>
        </AppServicesProvider>
      </PlatformProvider>
    </MemoryRouter>,
  );
  await act(async () => {});
  return { ...fake, service, toast, path: () => path };
}

const hasEveryPage = () => true;
