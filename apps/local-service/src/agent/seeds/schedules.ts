/*
 * Builds three sample tasks and the past runs of the first of them, with every time counted back
 * from the given nowMs so that the samples never look old. The runs are made first because the
 * newest one is also shown on its task. What the tasks have in common, their scope, project and
 * time zone, is added at the end.
 */
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import type { KeptRun } from '../schedules.ts';

const HOUR_MS = 60 * 60_000;
const DAY_MS = 24 * HOUR_MS;

type Sample = Omit<ScheduleTask, 'scope' | 'project_id' | 'timezone'>;

/** Tasks of the tea shop: one that runs each month, a paused script, and one that is over. */
export function sampleSchedules(nowMs: number): { tasks: ScheduleTask[]; runs: KeptRun[] } {
  const ago = (ms: number) => new Date(nowMs - ms).toISOString();
  const task_id = 't_stock';
  const runs: KeptRun[] = [
    {
      ...{ run_id: 'run_stock_1', task_id, status: 'succeeded', session_id: 's_search' },
      created_at: ago(91 * DAY_MS),
    },
    {
      ...{ run_id: 'run_stock_2', task_id, status: 'skipped', reason: 'environment_not_ready' },
      created_at: ago(60 * DAY_MS),
    },
    {
      ...{ run_id: 'run_stock_3', task_id, status: 'succeeded', session_id: 's_review' },
      created_at: ago(30 * DAY_MS),
    },
  ];
  // The task's own copy of its newest run goes without task_id. The list must stay in order of
  // time, oldest first, for at(-1) to find the run of 30 days ago, and must not be empty.
  const { task_id: _task, ...last_run } = runs.at(-1)!;

  const samples: Sample[] = [
    {
      ...{ task_id, name: '每月库存盘点', kind: 'agent', enabled: true, last_run },
      ...{ cron: '0 9 1 * *', created_via: 'agent', source_session_id: 's_orders' },
      created_at: ago(120 * DAY_MS),
      spec: {
        prompt: '对照 src/products.js 和上月的订单，列出快要卖完的茶，只写结论，不改文件。',
        ...{ harness: 'claude_code', model: 'claude-opus-5-5', notify_on: ['failed'] },
      },
    },
    {
      ...{ task_id: 't_tests', name: '每晚跑测试', kind: 'script', enabled: false },
      ...{ cron: '0 2 * * *', created_via: 'manual', created_at: ago(20 * DAY_MS) },
      spec: { argv: ['node', '--test'], notify_on: ['completed', 'failed'] },
    },
    {
      ...{ task_id: 't_hours', name: '换成冬季营业时间', kind: 'agent', enabled: false },
      ...{ run_once_at: ago(9 * DAY_MS), created_via: 'manual', created_at: ago(12 * DAY_MS) },
      spec: { prompt: '把首页和 README.md 里的营业时间改成 10:00–18:00。' },
    },
  ];
  // The three fields that Sample leaves out; as const keeps 'project' a literal type, which a
  // plain string would not satisfy.
  const place = { scope: 'project', project_id: 'p_tea_shop', timezone: 'Asia/Shanghai' } as const;
  return { tasks: samples.map((task) => ({ ...task, ...place })), runs };
}
