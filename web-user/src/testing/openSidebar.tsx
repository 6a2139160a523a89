import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { createStore } from '@qd/core/stores/store.ts';
import { act, render } from '@testing-library/react';
import type { ReactNode } from 'react';
import { useLocation } from 'react-router';
import { vi } from 'vitest';
import { SplitProvider } from '#session/split/SplitProvider.tsx';
import { SidebarBody, type SidebarBodyProps } from '#sidebar/list/index.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from './fakeSessionApp.ts';
import { SidebarStage } from './SidebarStage.tsx';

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
  let path = '';
  function Path() {
    path = useLocation().pathname;
    return null;
  }

  const draw = (beside?: ReactNode) => (
    <SidebarStage app={app} toast={toast}>
      <SplitProvider userId="u1" sessions={NO_LISTS} projects={[]} titleOf={() => ''}>
        <Path />
        <SidebarBody hasPage={hasEveryPage} {...props} />
        {beside}
      </SplitProvider>
    </SidebarStage>
  );
  const { rerender } = render(draw());
  await act(async () => {});
  await act(groupsInView);
  /** Opens something beside the sidebar. */
  const show = (element: ReactNode) => act(async () => rerender(draw(element)));
  return { ...fake, service, toast, show, path: () => path };
}

/**
 * The list draws a group once the browser says that it is in view. Observers hear in the order in
 * which they began, so this one hears after the list's.
 */
function groupsInView(): Promise<void> {
  return new Promise((resolve) => {
    new IntersectionObserver((_entries, observer) => {
      observer.disconnect();
      resolve();
    }).observe(document.body);
  });
}

const hasEveryPage = () => true;
const NO_LISTS = createStore({ lists: {}, isLoaded: true });
