/*
 * Plays every scenario in `SCENARIOS` on an agent bench and checks that their persisted events,
 * pooled together, cover a table of event shapes. Each row of the table is an event type with a
 * partial payload, and `fits` decides whether a played event matches it. The test first subscribes
 * to the bench, then drives one session per scenario and answers its approvals until the session
 * neither runs nor waits. Only then does it search for rows that no event fits, so it doesn't
 * matter which scenario supplies which row.
 */
import { expect, it } from 'vitest';
import { createAgentBench } from '../../testing/agentBench.ts';
import { settle } from '../../testing/fakeClock.ts';
import { openApprovals } from '../history.ts';
import { SCENARIOS } from './index.ts';

/**
 * The payload lists just the fields that matter, and a pattern may take the place of a text or
 * number. A field given as `undefined` is a demand too: the event must lack it or carry
 * `undefined`.
 */
type Variant = [type: string, payload: Record<string, unknown>];

/**
 * Makes one row per value, with the value under `field`: `statuses('turn_stopped', 'reason',
 * ['shutdown'])` gives `['status', { status: 'turn_stopped', reason: 'shutdown' }]`. An
 * `undefined` in the list keeps its key, so that row asks for an event without a reason.
 */
const statuses = (status: string, field: string, values: unknown[]): Variant[] =>
  values.map((value) => ['status', { status, [field]: value }]);

/** Everything that a client may meet in a session, by the least that tells it apart. */
const VARIANTS: Variant[] = [
  ['message', { role: 'user', clientMsgId: 'm1' }],
  ['message', { role: 'user', delivery_state: 'awaiting_plan' }],
  [
    'message',
    { trigger: 'timer', timer: { name: 'Check the release' }, clientMsgId: /^qd_timer_/ },
  ],
  ['message', { role: 'user', trigger: 'subagents' }],
  ['message', { auto_resume: true, clientMsgId: /^qd_auto_resume_/ }],
  ...[
    '本轮已完成',
    '本轮已停止',
    '本轮已中断',
    '本轮运行失败',
    '在等你处理（需要用户在子会话里答复）',
    '状态有变化',
  ].map((word): Variant => [
    'message',
    {
      clientMsgId: /^spawn-note:ses_.+:\d+$/,
      text: new RegExp(`^〔子会话「.+」${word}〕最后回复：.+\n（session_id: ses_.+）$`),
    },
  ]),
  ['message', { role: 'assistant', message_id: /./, turn: 1 }],
  ['message', { role: 'assistant', attachments: [{ kind: 'image', ref: /^att_/ }] }],
  ['message', { role: 'assistant', parent_tool_use_id: /./ }],
  ['message', { role: 'system' }],

  ['thinking', { duration_ms: 900 }],
  ['thinking', { duration_ms: 4_200 }],
  ['thinking', { text: '' }],
  ['thinking', { summary_only: true }],
  ['thinking', { parent_tool_use_id: /./ }],

  ...['started', 'output', 'finished', 'failed'].map((phase): Variant => ['tool', { phase }]),
  ...['running', 'completed', 'failed', 'stopped', 'queued', 'waiting'].map((state): Variant => [
    'tool',
    { tool: 'Task', subagent: { state } },
  ]),
  ['tool', { tool: 'Task', parent_tool_use_id: /./ }],
  ['tool', { subagent: { background: true, task_type: 'local_workflow' } }],
  ['tool', { tool: 'session_spawn', output: { session_id: /^ses_/, title: /./ } }],
  ['tool', { output: '{"answers":{"Which date format should the export use?":"2026-03-09"}}' }],
  ['tool', { output: /"answers":\{.*\["Support","Operations"\]/ }],
  ['step', { status: 'completed' }],
  ['step', { status: 'failed', added: 1201, removed: 0 }],
  ...['pending', 'in_progress', 'completed', 'failed', 'skipped'].map((status): Variant => [
    'plan',
    { items: [{ status }] },
  ]),

  ['approval', { kind: 'permission', action: undefined }],
  ['approval', { kind: 'permission', action: { type: 'send_email' } }],
  ['approval', { kind: 'question', questions: undefined }],
  ['approval', { kind: 'question', questions: [{ multi_select: true }, { secret: true }] }],
  ['approval', { kind: 'desktop_help' }],
  ['approval', { kind: 'sensitive_path', expires_at: /Z$/, sensitive_path: { op: 'exec' } }],
  ['approval', { kind: 'secret_request', secret_request: { env_name: 'MAPS_API_KEY' } }],

  ...[
    'runner_upgrading',
    'quota_exhausted',
    'rate_limited',
    'plugin_skipped',
    'credential_missing',
    'subscription_expired',
    'image_download_failed',
    'model_overloaded',
  ].map((code): Variant => ['error', { code }]),
  ['error', { code: 'github_no_repo_access', message: /\(https:\/\/.+\)$/ }],
  ['error', { code: undefined, message: undefined }],

  ['status', { status: 'turn_completed', usage: {}, timing: {}, context_tokens: /\d/ }],
  ['status', { status: 'turn_completed', sources: [{ kind: 'web' }, { kind: 'file' }] }],
  ...statuses('turn_stopped', 'reason', [
    undefined,
    'user_stopped',
    'runner_upgrade',
    'shutdown',
    'helper_offline',
    'machine_revoked',
  ]),
  ...statuses('run_interrupted', 'reason', [
    undefined,
    'runner_upgrade',
    'shutdown',
    'runner_restarted',
    'lost',
    'planned_offline',
    'start_failed',
  ]),
  ['status', { status: 'run_interrupted', turn: undefined }],
  ['status', { status: 'run_failed' }],
  ...statuses('approval_resolved', 'answered_by', ['u_lin', 'runner', 'system', 'local']),
  ['status', { status: 'approval_resolved', approval_scope: 'session' }],
  ...statuses('model_switched', 'model_switch', [
    { reason: 'user', compacted: true },
    {
      reason: 'user',
      from: { model: 'claude-sonnet-5-5' },
      to: { model: 'claude-sonnet-5-5', src: 'user_api_key' },
    },
    { reason: 'auto_fallback', compact_result: 'context_too_large' },
    { reason: 'auto_fallback_restore', compact_result: 'skipped' },
    { to: { src: 'gateway_issued' } },
    { to: { src: 'user_subscription', gid: /./ } },
  ]),
  ...statuses('session_regrouped', 'regroup', [
    { kind: 'moved_run', run_project_id: 'p1' },
    { kind: 'returned' },
    { kind: 'to_recent', run_project_id: 'p1' },
    { kind: 'to_recent', run_project_id: 'none' },
    { kind: 'filed' },
    { undo_of_seq: /^\d+$/ },
  ]),
  ...statuses('plan_gate', 'plan_gate', [{ state: 'open', seq: /^\d+$/ }, { state: 'cleared' }]),
  ...statuses('schedule_draft', 'schedule_draft', [
    { kind: 'agent' },
    { kind: 'script', argv: [] },
  ]),
  ['status', { schedule_updated: { task_id: /./ } }],
  ['status', { schedule_deleted: { task_id: /./ } }],
  ...[
    'created',
    'updated',
    'renewed',
    'deleted',
    'skipped',
    'expiring',
    'expired',
    'cancelled',
    'failed',
    'moved',
  ].map((action): Variant => ['status', { status: 'timer_event', timer_event: { action } }]),
  ...statuses('egress_guard', 'egress_guard', [
    { kind: 'not_applied' },
    { kind: 'blocked', targets: undefined },
    { scope: 'machine', more: 3 },
  ]),
  ['status', { status: 'desktop_control_ended', desktop_control: { duration_seconds: 95 } }],
  ['status', { status: 'local_exec_reconnected' }],
  ['status', { status: 'harness_ready' }],
  ['status', { status: 'flushed' }],
  ['status', { status: 'workspace_warmed' }],
];

it('together the scenarios play every variant of every event', async () => {
  const bench = createAgentBench();
  const played: { type: string; payload: unknown }[] = [];
  // The subscription has to come before the first message, or the events played until then would
  // be absent from `played`.
  bench.state.subscribe((notice) => {
    // Other notices and streams are dropped, so a variant that shows up only outside the persisted
    // stream still counts as missing.
    if (notice.kind !== 'session' || notice.delivery.stream !== 'persisted') return;
    played.push(notice.delivery.event);
  });
  // The word serves as the session id and also stands in the message text, in the form that
  // `findScenario` looks for. `clientMsgId: 'm1'` is what the first row of the table expects to
  // find again.
  for (const word of Object.keys(SCENARIOS)) {
    const log = bench.addSession({ session_id: word, project_id: 'p1' });
    bench.call('session.SendMessage', { session_id: word, clientMsgId: 'm1', text: `Try ${word}` });
    // Settling comes first, because right after the message there may be no approval to answer
    // yet. The state is read after the answers, so a session that waited for one gets another
    // round, while a paused or finished one ends the loop. A scenario that never left these two
    // states would keep it going.
    do {
      await settle();
      // The open approvals are read afresh in each round, so requests that a scenario makes one
      // after another are all met.
      for (const { approval_id, kind, questions } of openApprovals(log.events)) {
        const decision = kind === 'question' ? 'answer' : 'allow';
        // Without a `questions` list this stays `undefined`, and the single `answer` has to do.
        // The two channels come back in the row that looks for `["Support","Operations"]` in a
        // tool's output, so the texts and their order must agree with it. The token's answer is
        // the text that the last check searches for.
        const answers = questions && [
          { question_id: 'region', answers: ['Asia'] },
          { question_id: 'channels', answers: ['Support', 'Operations'] },
          { question_id: 'token', answers: ['t0p-s3cret'] },
        ];
        // One row compares a tool's whole output with a text that contains this date, so both have
        // to change together.
        const answer = '2026-03-09';
        bench.call('session.AnswerApproval', { approval_id, decision, answer, answers });
      }
    } while (log.session.state === 'running' || log.session.state === 'waiting');
  }

  // A single event must satisfy all fields of a row. Two events that each match half of it don't
  // count.
  const missing = VARIANTS.filter(
    ([type, payload]) =>
      !played.some((event) => event.type === type && fits(event.payload, payload)),
  );
  // Comparing the list itself, not its length, makes a failure print the rows that nothing played.
  expect(missing).toEqual([]);
  // Searching the serialized events finds the secret at whatever depth it may sit, in tool output
  // as well as in approval events.
  expect(JSON.stringify(played)).not.toContain('t0p-s3cret');
});

/** A pattern fits a text or number, a list any items, a record at least its own fields. */
function fits(value: unknown, wanted: unknown): boolean {
  // This test comes first because a pattern is an object too and would otherwise be compared field
  // by field. Numbers are tested as text, so `/^\d+$/` fits 12 but not -1. A missing value fits no
  // pattern, which lets `/./` mean "there and not empty".
  if (wanted instanceof RegExp) {
    return (typeof value === 'string' || typeof value === 'number') && wanted.test(`${value}`);
  }
  // Strict equality also covers `undefined`: reading an absent key gives `undefined`, so `{ turn:
  // undefined }` fits a payload without a turn.
  if (typeof wanted !== 'object' || wanted === null) return value === wanted;
  // Guards the property access below. It also gives `usage: {}` its meaning: any object will do,
  // but a missing one fails.
  if (typeof value !== 'object' || value === null) return false;
  // Order and extra items don't matter in a list, and two wanted items may be met by the same
  // found one. An empty list has nothing to check, so `argv: []` asks only that some object or
  // list is there.
  return Array.isArray(wanted)
    ? wanted.every((item) => Array.isArray(value) && value.some((found) => fits(found, item)))
    : Object.entries(wanted).every(([key, part]) =>
        fits((value as Record<string, unknown>)[key], part),
      );
}
