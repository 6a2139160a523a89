import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import type { Session } from '@qd/contracts/session.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { createStore } from '@qd/core/stores/store.ts';
import type { TextPair } from '@qd/core/text.ts';
import { createAppServices } from '#app/createAppServices.ts';
import type { Services } from '#app/services/services.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import { ScheduleModelRows } from '#schedules/form/ScheduleModelRows.tsx';
import { SchedulesPage } from '#schedules/page/SchedulesPage.tsx';
import type { SchedulesHost } from '#schedules/page/SchedulesRoute.tsx';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { fakeRealtime } from '#testing/fakeRealtime.ts';
import { SidebarStage, type SidebarStageProps } from '#testing/SidebarStage.tsx';

const texts = {
  usual: { zh: '常见情况', en: 'As usual' },
  empty: { zh: '还没有任务', en: 'None yet' },
  loading: { zh: '正在加载', en: 'Loading' },
  failed: { zh: '加载失败', en: 'Failed' },
} satisfies Record<string, TextPair>;

const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();
const run = (run_id: string, hours: number, fields: Partial<ScheduleRun>): ScheduleRun => ({
  ...{ run_id, status: 'succeeded', created_at: inHours(hours), ...fields },
});
const task = (task_id: string, fields: Partial<ScheduleTask>): ScheduleTask => ({
  ...{ task_id, project_id: 'shop', name: task_id, kind: 'agent', enabled: true },
  ...{ cron: '0 7 * * 1-5', timezone: 'Asia/Shanghai', created_via: 'manual' },
  spec: { prompt: 'Compare the price lists with src/catalog/teas.json.', notify_on: ['failed'] },
  ...fields,
});

const RUNS = [
  run('r5', 0, { status: 'running', session_id: 's1' }),
  run('r4', -24, { session_id: 's1' }),
  run('r3', -48, { status: 'failed', reason: 'timeout', session_id: 's1' }),
  run('r2', -72, { status: 'skipped', reason: 'already_running' }),
  run('r1', -200, { status: 'cancelled', session_id: 's1' }),
];
const TASKS = [
  task('Compare prices with suppliers', {
    ...{ next_run_at: inHours(20), last_run: RUNS[0], source_session_id: 's1' },
    created_via: 'agent',
  }),
  task('Watch the spring menu release', {
    ...{ scope: 'session', source_session_id: 's1', cron: '*/15 * * * *' },
    ...{ next_run_at: inHours(0.2), expires_at: inHours(110) },
  }),
  task('Refresh product photos', { enabled: false, cron: '0 2 * * *', consecutive_failures: 3 }),
  task('Run the tests', {
    ...{ enabled: false, kind: 'script', spec: { argv: ['node', '--test'] } },
  }),
  task('Check the release', {
    ...{ enabled: false, scope: 'session', source_session_id: 's1', expires_at: inHours(-2) },
  }),
  task('Switch to winter opening hours', {
    ...{ enabled: false, cron: undefined, run_once_at: inHours(-100) },
  }),
];

const LISTS: Record<keyof typeof texts, () => ScheduleTask[] | Promise<never>> = {
  usual: () => TASKS,
  empty: () => [],
  loading: () => new Promise<never>(() => undefined),
  failed: () => Promise.reject(new NetworkError()),
};

/** The page of scheduled tasks. Its buttons work, but change nothing. */
export default function Schedules() {
  const t = useT();
  const toast = useToast();
  return STAGES.map(({ name, app, call }) => (
    <div key={name} className="gal-group" style={{ gridColumn: '1 / -1' }}>
      <h2>{t(texts[name])}</h2>
      <div style={{ display: 'flex', height: name === 'usual' ? 760 : 320 }}>
        <SidebarStage app={app} shell={SHELL as SidebarStageProps['shell']}>
          <SchedulesPage host={{ ...HOST, toast, call }} />
        </SidebarStage>
      </div>
    </div>
  ));
}

const never = () => () => undefined;
const realtime = fakeRealtime();
const SERVICES = { call: async () => ({}), socket: () => realtime } as unknown as Services;
const CHAT = { session_id: 's1', title: 'Speed up the menu page', state: 'idle' } as Session;
const SHELL = { sessions: createStore({ lists: { shop: [CHAT] } }) };

const loaded = {
  ...{ error: undefined, loading: false, setData: () => undefined },
  reload: async () => undefined,
};
const HOST = {
  ...{ Head: () => null, env: { state: 'running' }, reloadEnv: loaded.reload, planGated: false },
  ...{ listSessions: () => [CHAT], requireVm: () => true, onPlanRequired: never },
  ...{ openNewProject: () => undefined, takeDraft: () => undefined },
  projects: { ...loaded, data: [{ project_id: 'shop', name: 'tea-shop' }] },
  subscription: { ...loaded, data: { subscription: { status: 'active' } } },
  guidanceOfError: () => null,
  loadChoice: () => ({ harness: 'claude_code' }),
  renderModelRows: (rows) => <ScheduleModelRows {...rows} />,
} as Omit<SchedulesHost, 'call' | 'toast'>;

const STAGES = (Object.keys(LISTS) as (keyof typeof LISTS)[]).map((name) => {
  async function call(operation: string, params: { scope?: string } = {}): Promise<unknown> {
    if (operation === 'schedule.ListRuns') return { items: RUNS };
    if (operation !== 'schedule.ListSchedules') return TASKS[0];
    return { items: params.scope ? [] : await LISTS[name]() };
  }
  const app = createAppServices(SERVICES, fakePlatform());
  return { name, app, call: call as SchedulesHost['call'] };
});
