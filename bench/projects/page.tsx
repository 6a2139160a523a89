/*
 * Draws the projects page over made-up data and offers two measurements on window.projectsBench.
 * Projects and chats are built once, when the module loads, and serve all rounds. Opening replaces
 * the mounted page, while searching works on the page that opening left behind, so it has to come
 * second.
 */
import type { Session } from '@qd/contracts/session.ts';
import { createStore } from '@qd/core/stores/store.ts';
import { createRoot, type Root } from 'react-dom/client';
import type { AppServices } from '@qd/web-user/app/appServices.ts';
import { createAppServices } from '@qd/web-user/app/createAppServices.ts';
import type { Services } from '@qd/web-user/app/services/services.ts';
import '@qd/web-user/app/frame/frame.css';
import '@qd/web-user/kit/ui/theme/base.css';
import { ProjectsPage } from '@qd/web-user/projects/list/ProjectsPage.tsx';
import { fakePlatform } from '@qd/web-user/testing/fakePlatform.ts';
import { fakeRealtime } from '@qd/web-user/testing/fakeRealtime.ts';
import { SidebarStage, type SidebarStageProps } from '@qd/web-user/testing/SidebarStage.tsx';
import { longestTask, nextFrame, nextTask, typeSlowly } from '../pageTiming.ts';

const PROJECTS = 200;
const CHATS_OF_EACH = 20;
const HOUR_MS = 3_600_000;

const hoursAgo = (hours: number) => new Date(Date.now() - hours * HOUR_MS).toISOString();
const projects = Array.from({ length: PROJECTS }, (_, index) => ({
  ...{ project_id: `p${index}`, name: `Project ${index}`, created_at: hoursAgo(1000 + index) },
  sources: [{ kind: 'github', repo_full_name: `tide/repository-${index}` }],
}));
const lists = Object.fromEntries(
  projects.map(({ project_id }, index) => [
    project_id,
    Array.from({ length: CHATS_OF_EACH }, (_, chat): Session => {
      // Spreads the chats over time: chat 2 of project 3 was updated 43 hours ago.
      const updated_at = hoursAgo(index + chat * 20);
      return { session_id: `s${index}-${chat}`, project_id, state: 'idle', updated_at } as Session;
    }),
  ]),
);

const realtime = fakeRealtime();
let root: Root | undefined;

/**
 * Without data the chats are left out too. Both calls in a round render the same tree into the
 * same root, so React updates the mounted page instead of building a new one.
 */
function draw(app: AppServices, data?: typeof projects): void {
  const shell = {
    projects: { data, reload: async () => {} },
    sessions: createStore({ lists: data ? lists : {}, isLoaded: true }),
    openDrawer() {},
  };
  root?.render(
    <SidebarStage app={app} shell={shell as unknown as SidebarStageProps['shell']}>
      <ProjectsPage />
    </SidebarStage>,
  );
}

const bench = {
  /** How long after the data the rows are painted. */
  async open(): Promise<number> {
    root?.unmount();
    const services = { call: async () => ({}), socket: () => realtime } as unknown as Services;
    const app = createAppServices(services, fakePlatform());
    root = createRoot(document.querySelector('#root')!);
    draw(app);
    // Lets the empty page paint first, so that mounting it isn't part of the time.
    await nextFrame();
    const startedMs = performance.now();
    draw(app, projects);
    // React may render after draw has returned, so the rows are waited for, and then the frame
    // that paints them.
    while (!document.querySelector('.pj-row')) await nextTask();
    await nextFrame();
    return performance.now() - startedMs;
  },

  /** The longest task while the user looks for a project and then wants all of them back. */
  async search(): Promise<number> {
    const field = document.querySelector<HTMLInputElement>('.pj-page input')!;
    async function look(): Promise<void> {
      // Eleven of the repository names contain this text: 19 and 190 to 199.
      await typeSlowly(field, 'repository-19');
      // Deletes one character at a time, 13 in all, as the Backspace key would. Unlike setting the
      // value, this makes the browser send the input events that the page listens to. The pause
      // gives the page time to react to each.
      for (let left = field.value.length; left > 0; left -= 1) {
        document.execCommand('delete');
        await new Promise((resolve) => void setTimeout(resolve, 60));
      }
    }
    return longestTask(look());
  },
};

declare global {
  interface Window {
    projectsBench: typeof bench;
  }
}
window.projectsBench = bench;
