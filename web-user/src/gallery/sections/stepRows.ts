/*
 * Makes sample timeline rows in one language: groups of tool calls, plans and spawned
 * sub-sessions. stepRows takes its wording from said and assembles the rows through call, group
 * and plan, which fill in the fields that rarely vary. Two exports complete the rows from outside:
 * the diffs belong to the files of the edit group, and the sessions are matched to the spawn calls
 * by ids such as kid0. Those ids and paths are written out in each place, so they have to be
 * changed together.
 */
import type { ToolPayload } from '@qd/contracts/events.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { PlanEntry } from '@qd/core/domain/fold/timelineItem.ts';
import type { Language } from '@qd/core/text.ts';
import type { ActionGroupRow, PlanRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import type { FileDiff } from '#session/timeline/rows/rowContexts.ts';

/**
 * A fixed moment instead of the current time, so the rows carry the same times on every load.
 */
const START_MS = Date.parse('2026-03-27T10:00:00Z');

/** A finished call, unless the fields say otherwise. */
function call(tool_call_id: string, tool: string, fields: Partial<ToolPayload>): ToolPayload {
  // The fields are spread last and therefore win: a call given the phase failed is not finished.
  return { tool_call_id, tool, phase: 'finished', ...fields };
}

/**
 * Wraps tool calls into one row and makes up a time span for each. The fields come last in the
 * result, so a caller can add a step or a spawn mark, or replace a default.
 */
function group(
  key: string,
  tools: ToolPayload[],
  fields: Partial<ActionGroupRow> = {},
): ActionGroupRow {
  // All calls of a group start together, at this moment.
  const at = new Date(START_MS).toISOString();
  const times = tools.map(({ tool_call_id }, index) => {
    // Ends are 2.4 seconds apart: the first call ends at 10:00:02.4, the third at 10:00:07.2.
    const endAt = new Date(START_MS + 2400 * (index + 1)).toISOString();
    // A pair of id and span, for Object.fromEntries. Two calls with the same id in one group would
    // share the later span.
    return [tool_call_id, { at, endAt }];
  });
  const toolTimes = Object.fromEntries(times);
  return { key, kind: 'actionGroup', turnId: '1', stepId: '', tools, toolTimes, ...fields };
}

/**
 * The key serves as the plan's id as well, so two plans need different keys.
 */
function plan(key: string, items: PlanEntry[]): PlanRow {
  return { key, kind: 'plan', turnId: '1', planId: key, items };
}

/**
 * The line counts in the hunk headers must agree with the lines below them. In the first patch,
 * two context lines and one removed make 3 old lines, and the same two with four added make 6 new
 * ones. Both patches together add 24 lines and remove 1, which are the figures that the edit step
 * in stepRows states.
 */
export const LAST_RUN_DIFFS: FileDiff[] = [
  {
    path: 'src/net/upload-client.ts',
    patch: `@@ -18,3 +18,6 @@ createUploader
   async function send(part: Part) {
-    const answer = await put(part);
+    for (let attempt = 0; ; attempt++) {
+      const answer = await tryPut(part);
+      await clock.sleep(backoff(attempt));
+    }
   }
`,
  },
  { path: 'src/net/backoff.ts', patch: `@@ -0,0 +1,20 @@\n${'+\n'.repeat(20)}` },
];

/** How the sub-sessions stand. The last one of the card is not known here. */
export const spawnedSessions = (
  [
    { state: 'running' },
    { state: 'waiting' },
    { state: 'idle' },
    { state: 'idle', last_turn_outcome: 'stopped' },
    { state: 'idle', last_turn_outcome: 'failed' },
    { state: 'deleted' },
  ] satisfies Partial<Session>[]
).map((fields, index) => ({ session_id: `kid${index}`, ...fields }) as Session);

/**
 * Output of a failed run, with one passing and one failing test. It stays English in both
 * languages, as a tool would print it.
 */
const TEST_OUTPUT = `✓ resumes after the last full batch (14 ms)
✗ refuses a file that changed (9 ms)
  expected "changed", got "resumed"`;

/**
 * The type demands an entry for each language but not that the entries look alike. Both plan lists
 * are read by position, so their order and length must stay the same. The position in kids matters
 * as well: it becomes the number in the session id, from kid0 to kid4. With as const the lists are
 * tuples, so each position is known to hold a string.
 */
const said = {
  zh: {
    backoff: '给上传客户端加上退避重试',
    tests: '运行导入测试',
    exported: '全部导出',
    exportStep: '导出 1204 条订单',
    importStep: '导入并核对',
    plan: [
      '每批完成后保存检查点',
      '启动时读取检查点',
      '发现期间改动过的文件',
      '正在发现期间改动过的文件',
      '给崩溃的情况补测试',
      '通知供应商',
      '核对导入结果',
      '3 条订单缺少金额',
    ],
    kids: ['迁移 CSV 读取', '迁移 JSON 读取', '写格式说明', '压缩图片', '核对价格表'],
  },
  en: {
    backoff: 'Add backoff to the upload client',
    tests: 'Run the import tests',
    exported: 'All exported',
    exportStep: 'Export 1,204 orders',
    importStep: 'Import and compare',
    plan: [
      'Store a checkpoint after each batch',
      'Read it back on start',
      'Detect files that changed meanwhile',
      'Detecting files that changed meanwhile',
      'Cover the crash with a test',
      'Tell the suppliers',
      'Compare what was imported',
      '3 orders have no total',
    ],
    kids: [
      'Port the CSV reader',
      'Port the JSON reader',
      'Write the format guide',
      'Shrink the photos',
      'Compare the price lists',
    ],
  },
} as const satisfies Record<Language, object>;

export function stepRows(language: Language): Record<string, TimelineRow[]> {
  const texts = said[language];
  // The third and fourth texts are one plan item in two forms: its title, and the active title it
  // has while in progress. The last is no item at all but the detail of the failed comparison.
  const [store, read, detect, detecting, cover, tell, compare, missing] = texts.plan;
  // The groups also cover calls with gaps. An interrupted call has no output, and the running ones
  // give their input as a bare string instead of an object. Among the spawns, kid5 comes without a
  // title, kid6 has one only in its input and is absent from spawnedSessions, and the last call
  // has started but has no session id yet.
  return {
    finished: [
      group('look', [
        call('r1', 'Read', { path: 'src/net/upload-client.ts', output: 'x\n'.repeat(212) }),
        call('r2', 'Read', { path: 'src/net/index.ts', output: 'export * from "./upload";\n' }),
        call('s1', 'Grep', {
          input: { pattern: 'retry|backoff' },
          output: 'src/net/index.ts:4: // no retry\nsrc/app.ts:20: retry',
        }),
        call('i1', 'Read', { path: 'docs/a-picture-with-quite-a-long-name-of-the-sequence.png' }),
        call('w1', 'WebFetch', { input: { url: 'https://www.rfc-editor.org/rfc/rfc9110' } }),
        call('o1', 'mcp__tracker__find_issue', { output: '{"id": 218}' }),
      ]),
      group(
        'edit',
        [
          call('e1', 'Edit', {
            path: '/code/src/net/upload-client.ts',
            output: '-  const answer = await put(part);\n+  const answer = await tryPut(part);',
          }),
          call('e2', 'Write', { path: 'src/net/backoff.ts', output: '+\n+export' }),
          call('t1', 'Bash', { input: { command: 'npm test -- upload' }, output: '12 passed' }),
        ],
        { step: { title: texts.backoff, status: 'completed', added: 24, removed: 1 } },
      ),
      group(
        'tests',
        [
          call('t2', 'Bash', {
            phase: 'failed',
            exit_code: 1,
            input: { command: 'cd web && npm test -- import' },
            output: TEST_OUTPUT,
          }),
          call('b1', 'Bash', { interrupted: true, input: { command: 'node tools/import.js' } }),
        ],
        { step: { title: texts.tests, status: 'failed' } },
      ),
      group('export', [call('x1', 'Bash', { input: { command: 'node tools/export.js' } })], {
        step: { title: texts.exportStep, status: 'completed', result_text: texts.exported },
      }),
    ],
    running: [
      group('now', [
        call('n1', 'Read', { path: 'data/orders.csv', output: 'id' }),
        call('n2', 'Bash', {
          phase: 'output',
          input: 'node tools/import.js',
          output: '1,201 rows',
        }),
      ]),
      group('step', [call('n3', 'Bash', { phase: 'started', input: 'node tools/check.js' })], {
        step: { title: texts.importStep, status: 'running' },
      }),
    ],
    plans: [
      plan('p1', [
        { title: store, status: 'completed' },
        { title: read, status: 'completed' },
        { title: detect, active_title: detecting, status: 'in_progress' },
        { title: cover, status: 'pending' },
      ]),
      plan('p2', [
        { title: tell, status: 'skipped' },
        { title: compare, status: 'failed', detail: missing },
      ]),
    ],
    spawns: [
      group(
        'kids',
        [
          ...texts.kids.map((title, index) =>
            call(`k${index}`, 'session_spawn', { output: { session_id: `kid${index}`, title } }),
          ),
          call('k5', 'session_spawn', { output: { session_id: 'kid5' } }),
          call('k6', 'session_spawn', { output: { session_id: 'kid6' }, input: { title: 'kid6' } }),
          call('k7', 'session_spawn', { phase: 'started', input: { prompt: '' } }),
        ],
        { spawn: true },
      ),
    ],
  };
}
