/*
 * Draws the page of scheduled tasks over a made-up service that answers in pages, and offers three
 * measurements on window.schedulesBench. The service cuts its answers from one fixed list and
 * counts how often that list was read to its end. Opening watches the count to learn when the data
 * is there, and refreshing derives from it the changed name to wait for. Refreshing and selecting
 * need the page that opening left mounted.
 */
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { createStore } from '@qd/core/stores/store.ts';
import { createRoot, type Root } from 'react-dom/client';
import { createAppServices } from '@qd/web-user/app/createAppServices.ts';
import type { Services } from '@qd/web-user/app/services/services.ts';
import '@qd/web-user/app/frame/frame.css';
import '@qd/web-user/kit/ui/theme/base.css';
import { SchedulesPage } from '@qd/web-user/schedules/page/SchedulesPage.tsx';
import type { SchedulesHost } from '@qd/web-user/schedules/page/SchedulesRoute.tsx';
import { fakePlatform } from '@qd/web-user/testing/fakePlatform.ts';
import { fakeRealtime } from '@qd/web-user/testing/fakeRealtime.ts';
import { SidebarStage, type SidebarStageProps } from '@qd/web-user/testing/SidebarStage.tsx';
import { longestTask, nextFrame, nextTask } from '../pageTiming.ts';

const TASKS = 450;
const HOUR_MS = 3_600_000;
const ZONES = ['Asia/Shanghai', 'Europe/Berlin', 'America/New_York', 'Asia/Kolkata'];

const inHours = (hours: number) => new Date(Date.now() + hours * HOUR_MS).toISOString();
const tasks = Array.from({ length: TASKS }, (_, index): ScheduleTask => {
  // Every third task is off and has no next run. Task 4 is on, has the cron "4 9 * * 4" in
  // Asia/Shanghai and is due in four hours.
  const enabled = index % 3 !== 0;
  return {
    ...{ task_id: `t${index}`, project_id: 'p1', name: `Check ${index}`, kind: 'agent', enabled },
    ...{ cron: `${index % 60} 9 * * ${index % 7}`, timezone: ZONES[index % ZONES.length]! },
    ...{ next_run_at: enabled ? inHours(index) : undefined, created_at: inHours(-index) },
    spec: { prompt: 'Look whether all is well' },
  };
});

let answers = 0;
async function call(operation: string, { scope, cursor = '0', limit = 0 }: any): Promise<unknown> {
  if (operation !== 'schedule.ListSchedules' || scope) return { items: [] };
  const start = Number(cursor);
  // With a limit of 200 the pages start at 0, 200 and 400. Only the last one has no cursor and
  // raises the count.
  const hasMore = start + limit < TASKS;
  if (!hasMore) answers += 1;
  // Like an answer from the network, with one piece of news.
  const page = structuredClone(tasks.slice(start, start + limit));
  // Named after the reads finished so far: the first read says "Check again 0", the next one
  // "Check again 1". This needs a limit below 450, as a first page that is also the last would
  // raise the count before the name is made. The clone keeps the fixed list unchanged.
  if (start === 0) page[7]!.name = `Check again ${answers}`;
  return { items: page, page: hasMore ? { next_cursor: String(start + limit) } : {} };
}

const realtime = fakeRealtime();
const loaded = { error: undefined, loading: false, reload: async () => {} };
const host = {
  ...{ call, Head: () => null, listSessions: () => [], reloadEnv: async () => {}, env: null },
  projects: { ...loaded, data: [{ project_id: 'p1', name: 'Shop' }] },
  subscription: { ...loaded, data: {} },
} as unknown as SchedulesHost;

let isHidden = false;
// A script can't hide its own page, so a property on the document itself covers the browser's
// getter.
Object.defineProperty(document, 'hidden', { get: () => isHidden });
function setHidden(value: boolean): void {
  // Set before the event, because listeners read document.hidden while it is sent.
  isHidden = value;
  document.dispatchEvent(new Event('visibilitychange'));
}

const rowOf = (index: number) => document.querySelectorAll<HTMLElement>('.sched-item')[index];
let root: Root | undefined;

const bench = {
  /** How long after the last answer the list is painted. */
  async open(): Promise<number> {
    root?.unmount();
    const services = { call, socket: () => realtime } as unknown as Services;
    const app = createAppServices(services, fakePlatform());
    root = createRoot(document.querySelector('#root')!);
    const shell = { sessions: createStore({ lists: {} }) };
    // The count goes on from round to round, so this compares with its value before rendering,
    // which sets off the read.
    const before = answers;
    root.render(
      <SidebarStage app={app} shell={shell as unknown as SidebarStageProps['shell']}>
        <SchedulesPage host={host} />
      </SidebarStage>,
    );
    while (answers === before) await nextTask();
    // The clock starts once the last page is handed out, so reading the earlier pages isn't
    // counted.
    const startedMs = performance.now();
    while (!rowOf(0)) await nextTask();
    await nextFrame();
    return performance.now() - startedMs;
  },

  /** The longest task while the list is read again and one name has changed. */
  async refresh(): Promise<number> {
    async function comeBack(): Promise<void> {
      setHidden(true);
      await nextFrame();
      // Taken before the page shows again, since the new read raises the count. After one finished
      // read this waits for "Check again 1", while the list still shows "Check again 0".
      const news = `Check again ${answers}`;
      setHidden(false);
      while (!document.body.textContent.includes(news)) await nextFrame();
    }
    return longestTask(comeBack());
  },

  /** The longest task while one task after the other is looked at. */
  async select(): Promise<number> {
    async function look(): Promise<void> {
      for (const index of [3, 4, 5, 6]) {
        rowOf(index)?.click();
        // Lets each choice paint before the next click, so that they aren't drawn as one.
        await nextFrame();
      }
    }
    return longestTask(look());
  },
};

declare global {
  interface Window {
    schedulesBench: typeof bench;
  }
}
window.schedulesBench = bench;
