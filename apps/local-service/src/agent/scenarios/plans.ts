/*
 * Plays one plan across two turns: the first writes it and finishes a step, the second rewrites it
 * and runs into a failed import. Both plan events carry the `plan_id` `move`, which makes the
 * second an update and not a new plan. Tool calls belong to a step through their `step_id`, and
 * the `step` event with the same id then reports how it ended.
 */
import type { PlanPayload } from '../events.ts';
import { call, say, status, turn, type ScenarioEvent, type Scripted } from '../scenario.ts';

/**
 * The plan as first written. The second turn spreads these items and replaces their status by
 * position: 1 and 2 completed, 3 skipped, 4 failed with a detail, 5 in progress. Together the two
 * versions show all five statuses that the test wants. An item added here needs a status in that
 * list as well, since the `!` there hides a missing one from the type checker, and an item
 * inserted before the fourth would move the detail to the wrong one.
 */
const migration: Scripted<PlanPayload['items']> = [
  {
    id: '1',
    title: { zh: '导出旧数据', en: 'Export the old data' },
    active_title: { zh: '正在导出旧数据', en: 'Exporting the old data' },
    status: 'in_progress',
  },
  { id: '2', title: { zh: '转换日期格式', en: 'Convert the dates' }, status: 'pending' },
  { id: '3', title: { zh: '通知供应商', en: 'Tell the suppliers' }, status: 'pending' },
  {
    id: '4',
    title: { zh: '导入并核对', en: 'Import and compare' },
    active_title: { zh: '正在导入并核对', en: 'Importing and comparing' },
    status: 'pending',
  },
  { id: '5', title: { zh: '切换到新库', en: 'Switch to the new database' }, status: 'pending' },
];

/** A plan that one turn begins and the next one goes on with, with its steps. */
export const plan = [
  ...turn(
    ...planWrite('first'),
    { type: 'plan', payload: { plan_id: 'move', source_tool_call_id: 'first', items: migration } },
    call('export', 'Bash', { command: 'node tools/export.js' }, '1,204 rows', {
      step_id: 'export',
    }),
    call('check', 'Read', { file_path: 'export/orders.csv' }, 'id,date,total\n1,2026-03-01,12.50', {
      step_id: 'export',
    }),
    {
      type: 'step',
      payload: {
        step_id: 'export',
        title: { zh: '导出 1204 条订单', en: 'Export 1,204 orders' },
        status: 'completed',
        result_text: { zh: '全部导出', en: 'All exported' },
      },
    },
    say({
      zh: '旧数据已导出，共 1204 条。接着转换格式并导入。',
      en: 'The old data is exported: 1,204 rows. Next I’ll convert and import them.',
    }),
    status({ status: 'turn_completed' }),
  ),
  ...turn(
    ...planWrite('second'),
    {
      type: 'plan',
      payload: {
        plan_id: 'move',
        source_tool_call_id: 'second',
        items: migration.map((item, index) => ({
          ...item,
          status: (['completed', 'completed', 'skipped', 'failed', 'in_progress'] as const)[index]!,
          ...(index === 3 && {
            detail: { zh: '3 条订单缺少金额', en: '3 orders have no total' },
          }),
        })),
        explanation: {
          zh: '供应商不用这份数据，所以不通知。',
          en: 'The suppliers don’t use this data, so I left them out.',
        },
      },
    },
    {
      type: 'tool',
      payload: {
        tool_call_id: 'import',
        tool: 'Bash',
        phase: 'started',
        step_id: 'import',
        input: { command: 'node tools/import.js --strict' },
      },
    },
    {
      type: 'tool',
      payload: { tool_call_id: 'import', tool: 'Bash', phase: 'output', output: '1,201 rows' },
      afterMs: 900,
    },
    {
      type: 'tool',
      payload: {
        tool_call_id: 'import',
        tool: 'Bash',
        phase: 'failed',
        exit_code: 1,
        output: '1,201 rows\nError: 3 rows without a total',
      },
      afterMs: 700,
    },
    {
      type: 'step',
      payload: {
        step_id: 'import',
        title: { zh: '导入并核对', en: 'Import and compare' },
        status: 'failed',
        added: 1201,
        removed: 0,
      },
    },
    say({
      zh: '导入了 1201 条，还有 3 条订单缺少金额。告诉我按 0 处理还是跳过，我再切换到新库。',
      en: '1,201 rows are in. 3 orders have no total: shall I count them as 0 or leave them out? Then I’ll switch to the new database.',
    }),
  ),
] satisfies ScenarioEvent[];

/**
 * The id must equal the `source_tool_call_id` of the plan event that follows, which is how the
 * plan points back to the call that wrote it.
 */
function planWrite(tool_call_id: string): ScenarioEvent[] {
  // Input and output stay empty because the items travel in the plan event.
  return call(tool_call_id, 'TodoWrite', {}, '');
}
