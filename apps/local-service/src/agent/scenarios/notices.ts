/*
 * Scripts the notices that reach a session beside the agent's own work: changes of model and
 * group, a message held for a plan, schedules, timers, network reports and events that clients
 * should not show. Several scenarios open with a short completed turn from `answered` and then add
 * status events made from a table, so the order of a table is the order of play. The others put
 * everything into a single `turn`. All lists are built once, when the module loads.
 */
import type { StatusPayload, TimerEvent } from '../events.ts';
import {
  fromNow,
  PROJECT_ID,
  RUN_ID,
  say,
  status,
  turn,
  type ScenarioEvent,
  type Scripted,
  type TextPair,
} from '../scenario.ts';

/**
 * Picked out of the status union by its `status`, so the table below is checked against the
 * payload that clients receive.
 */
type ModelSwitch = Extract<StatusPayload, { status: 'model_switched' }>['model_switch'];

/**
 * The entries form a chain: each `from` repeats the `to` of the entry before, from Opus to Sonnet
 * on a subscription, to Sonnet on a user's key, to Haiku, and back to Sonnet on that key. The
 * second changes only the source and keeps the model. An entry added or moved must keep the chain
 * whole, or the session would seem to jump.
 */
const SWITCHES: ModelSwitch[] = [
  {
    reason: 'user',
    from: { model: 'claude-opus-5-5', src: 'gateway_issued' },
    to: { model: 'claude-sonnet-5-5', src: 'user_subscription', gid: 'sa_studio' },
    compacted: true,
  },
  {
    reason: 'user',
    from: { model: 'claude-sonnet-5-5', src: 'user_subscription', gid: 'sa_studio' },
    to: { model: 'claude-sonnet-5-5', src: 'user_api_key', gid: 'byok_router' },
    compacted: false,
  },
  {
    reason: 'auto_fallback',
    from: { model: 'claude-sonnet-5-5', src: 'user_api_key', gid: 'byok_router' },
    to: { model: 'claude-haiku-5-5', src: 'gateway_issued' },
    compacted: false,
    compact_result: 'context_too_large',
  },
  {
    reason: 'auto_fallback_restore',
    from: { model: 'claude-haiku-5-5', src: 'gateway_issued' },
    to: { model: 'claude-sonnet-5-5', src: 'user_api_key', gid: 'byok_router' },
    compacted: false,
    compact_result: 'skipped',
  },
];

/**
 * Each notice also patches the session with the model and source it announces, so that the two
 * agree. `subscription_provider` and `source_ref` are named even when the target has none: the
 * switch to Haiku sets both to `undefined`, so the patch doesn't leave out the source that was
 * just given up.
 */
export const models = [
  ...answered({
    zh: '可以，随时能换模型，对话会保留。',
    en: 'Sure. You can change the model at any time, and the chat stays.',
  }),
  ...SWITCHES.map((model_switch) =>
    status(
      { status: 'model_switched', model_switch },
      {
        afterMs: 700,
        session: {
          model: model_switch.to.model,
          credential_source: model_switch.to.src,
          subscription_provider: model_switch.to.src === 'user_subscription' ? 'claude' : undefined,
          source_ref: model_switch.to.gid,
        },
      },
    ),
  ),
];

type Regroup = Extract<StatusPayload, { status: 'session_regrouped' }>['regroup'];

/**
 * Each move starts in the group where the last one ended, alternating between `none` and the
 * project. `run_project_id` varies independently of the groups, and the test tells the two
 * `to_recent` cases apart by it. The last entry has `undo_of_seq: -1`, while the test accepts
 * digits only, so the number must be filled in before the event is persisted.
 */
const MOVES: Regroup[] = [
  { kind: 'moved_run', from_group: 'none', to_group: PROJECT_ID, run_project_id: PROJECT_ID },
  { kind: 'to_recent', from_group: PROJECT_ID, to_group: 'none', run_project_id: PROJECT_ID },
  { kind: 'returned', from_group: 'none', to_group: PROJECT_ID, run_project_id: PROJECT_ID },
  { kind: 'to_recent', from_group: PROJECT_ID, to_group: 'none', run_project_id: 'none' },
  { kind: 'filed', from_group: 'none', to_group: PROJECT_ID, run_project_id: 'none' },
  { kind: 'to_recent', from_group: PROJECT_ID, to_group: 'none', run_project_id: 'none' },
  {
    kind: 'returned',
    from_group: 'none',
    to_group: PROJECT_ID,
    run_project_id: 'none',
    undo_of_seq: -1,
  },
];

/** The session is sorted into other groups of the sidebar, and the last move is undone. */
export const moves = [
  ...answered({ zh: '好的，移动后我接着做。', en: 'Fine. I’ll carry on wherever you move this.' }),
  ...MOVES.map((regroup) => status({ status: 'session_regrouped', regroup }, { afterMs: 500 })),
];

/**
 * The held message and both `plan_gate` notices name this id, which is what ties the opening and
 * the clearing of the gate to that message.
 */
const HELD_ID = `held-${RUN_ID}`;

/** A message that waits for the paid plan, and is answered once that is there. */
export const planGate = [
  ...answered({
    zh: '部署需要云主机，其余都准备好了。',
    en: 'Deploying needs a cloud server. Everything else is ready.',
  }),
  {
    type: 'message',
    payload: {
      role: 'user',
      text: { zh: '把网站部署到云主机', en: 'Deploy the site to the cloud server' },
      clientMsgId: HELD_ID,
      delivery_state: 'awaiting_plan',
    },
  },
  status({ status: 'plan_gate', plan_gate: { state: 'open', clientMsgId: HELD_ID, seq: -1 } }),
  status(
    { status: 'plan_gate', plan_gate: { state: 'cleared', client_msg_ids: [HELD_ID] } },
    { afterMs: 6_000 },
  ),
  ...turn(say({ zh: '已部署，首页可以访问了。', en: 'The site is deployed and answers.' })),
] satisfies ScenarioEvent[];

type Draft = Extract<StatusPayload, { status: 'schedule_draft' }>['schedule_draft'];

/**
 * The cron line means Mondays at 09:00, Shanghai time. The expiry lies 24 hours ahead (86,400,000
 * ms). An `agent` task shows a preview of its prompt, where the `script` task below has an `argv`.
 */
const report: Scripted<Draft> = {
  task_id: 'report',
  project_id: PROJECT_ID,
  name: { zh: '每周销售汇总', en: 'Weekly sales summary' },
  kind: 'agent',
  cron: '0 9 * * 1',
  timezone: 'Asia/Shanghai',
  expires_at: fromNow(24 * 60 * 60_000),
  prompt_preview: {
    zh: '汇总上周的订单，按商品列出销量和金额。',
    en: 'Sum up last week’s orders by product, with numbers and amounts.',
  },
};
/**
 * Runs daily at 02:30, Berlin time. The updated and deleted notices in `schedules` refer to this
 * draft by the same `task_id` and reuse its name. It carries no `expires_at`, so both a draft with
 * an expiry and one without are played.
 */
const backup: Scripted<Draft> = {
  task_id: 'backup',
  project_id: PROJECT_ID,
  name: { zh: '每晚备份', en: 'Nightly backup' },
  kind: 'script',
  cron: '30 2 * * *',
  timezone: 'Europe/Berlin',
  argv: ['node', 'tools/backup.js', '--keep', '14'],
};

/** Two scheduled tasks that the agent proposes; the second is changed and then deleted. */
export const schedules = turn(
  say({
    zh: '我拟了两个定时任务，确认后才会运行。',
    en: 'I drafted two scheduled tasks. Neither runs until you confirm it.',
  }),
  status({ status: 'schedule_draft', schedule_draft: report }),
  status({ status: 'schedule_draft', schedule_draft: backup }),
  status(
    { status: 'schedule_updated', schedule_updated: { task_id: 'backup', name: backup.name } },
    { afterMs: 1_500 },
  ),
  status(
    { status: 'schedule_deleted', schedule_deleted: { task_id: 'backup', name: backup.name } },
    { afterMs: 1_500 },
  ),
);

/**
 * Each entry becomes one `timer_event`. `skipped`, `failed` and `cancelled` appear twice, with
 * different reasons or with none, because the reason may change what a client says. An entry
 * without a reason yields `reason: undefined`. The test asks for every action named here, so
 * dropping the only entry of one makes it fail.
 */
const TIMER_ACTIONS: [action: TimerEvent['action'], reason?: string][] = [
  ['created'],
  ['updated'],
  ['skipped', 'session_busy'],
  ['skipped'],
  ['failed', 'queue_timeout_device_offline'],
  ['failed', 'runner_busy'],
  ['expiring'],
  ['renewed'],
  ['cancelled', 'agent'],
  ['cancelled'],
  ['expired'],
  ['deleted'],
  ['moved'],
];

/**
 * Used by the timer events and by the message that the timer posts, so both show the same name.
 * The test looks for the English text word for word.
 */
const timerName = { zh: '检查发布状态', en: 'Check the release' };

/** Everything that may happen to a session's timer, and a message that it posts. */
export const timers = [
  ...answered({
    zh: '定时已经设好，每小时看一次发布状态。',
    en: 'The timer is set. It checks the release every hour.',
  }),
  ...TIMER_ACTIONS.map(([action, reason]) =>
    status(
      {
        status: 'timer_event',
        timer_event: {
          task_id: 'release',
          action,
          name: timerName,
          reason,
          expires_at: fromNow(23 * 60 * 60_000),
        },
      },
      { afterMs: 400 },
    ),
  ),
  {
    type: 'message',
    payload: {
      role: 'user',
      text: { zh: '看一下发布进行到哪一步了', en: 'See how far the release has got' },
      trigger: 'timer',
      timer: { name: timerName },
      clientMsgId: `qd_timer_${RUN_ID}`,
    },
  },
  ...turn(say({ zh: '发布已完成，没有报错。', en: 'The release is out, without errors.' })),
] satisfies ScenarioEvent[];

/** What the guard of the cloud server's network reports. */
export const network = turn(
  status({
    status: 'egress_guard',
    egress_guard: { kind: 'not_applied', reason: 'nftables unavailable' },
  }),
  status({ status: 'egress_guard', egress_guard: { kind: 'blocked' } }),
  status({
    status: 'egress_guard',
    egress_guard: {
      kind: 'blocked',
      scope: 'machine',
      targets: [
        { addr: '169.254.169.254', port: 80, label: 'metadata', count: 2 },
        { addr: 'fd00:ec2::254', port: 80, label: 'link_local', count: 1 },
        { addr: '100.64.3.7', port: 8443, label: 'cgnat', count: 1 },
        { addr: '10.0.0.2', port: 53, label: 'platform', count: 4 },
        {
          addr: '192.168.1.20',
          port: 11_434,
          label: 'private',
          count: 6,
          model_base_url: 'http://192.168.1.20:11434/v1',
        },
      ],
      more: 3,
    },
  }),
  say({
    zh: '模型地址指向内网，云主机访问不到。换成公网地址，或在本机运行这个任务。',
    en: 'The model’s address lies in a private network that the cloud server can’t reach. Use a public address, or run this task on your computer.',
  }),
);

/** What clients must pass over without a trace, between two things that show. */
export const silent = turn(
  status({ status: 'harness_ready' }),
  status({ status: 'workspace_warmed' }),
  status({ status: 'flushed' }),
  {
    type: 'message',
    payload: { role: 'system', text: { zh: '已载入项目说明', en: 'Project notes loaded' } },
  },
  say({ zh: '准备好了，从哪里开始？', en: 'Ready. Where shall we start?' }),
);

/**
 * Closes the turn with an explicit `turn_completed`, so that whatever a scenario lists afterwards
 * comes after the end of the turn. The constants above call this while the module loads, which
 * works because function declarations are hoisted; an arrow function in a `const` down here would
 * throw.
 */
function answered(text: TextPair): ScenarioEvent[] {
  return turn(say(text), status({ status: 'turn_completed' }));
}
