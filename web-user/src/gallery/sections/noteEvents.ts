/*
 * Builds sample session events for one language, grouped under the names that become the keys of
 * the result. Small helpers wrap payloads into drafts, and turn puts a turn_started status before
 * them, so an event can be shown as part of a turn or outside one. The lists of reasons and
 * actions at the top are spread into one event or one turn for each entry. Nothing is kept between
 * calls, but the timers read the clock, so two calls differ in their expiry times.
 */
import type { PersistedEvent } from '@qd/contracts/events.ts';
import type {
  ErrorPayload,
  MessagePayload,
  StatusPayload,
  TimerEventSummary,
} from '@qd/core/domain/events/sessionEvent.ts';
import type { Language } from '@qd/core/text.ts';

/**
 * Only what tells events apart here. Whoever needs whole events has to add the other fields of
 * PersistedEvent.
 */
type Draft = Pick<PersistedEvent, 'type' | 'payload'>;

const status = (payload: StatusPayload): Draft => ({ type: 'status', payload });
/**
 * Gives a whole turn, not a single event: error('credential_missing') is a turn_started status
 * followed by the error. Called with nothing, it makes an error with neither code nor message.
 */
const error = (code?: string, message?: string): Draft[] => {
  const payload: ErrorPayload = { code, message };
  return turn({ type: 'error', payload });
};
const message = (payload: MessagePayload): Draft => ({ type: 'message', payload });
/**
 * Order matters: the start comes first, and the given events follow as they were passed.
 */
const turn = (...events: Draft[]): Draft[] => [status({ status: 'turn_started' }), ...events];

/**
 * The undefined entry is a stop without a reason. Each entry gets a turn of its own, so these five
 * make ten events.
 */
const STOPS = [undefined, 'runner_upgrade', 'shutdown', 'helper_offline', 'machine_revoked'];
/**
 * Here, too, undefined means that no reason is given. The reason planned_offline comes up once
 * more below, without a turn around it.
 */
const INTERRUPTIONS = [
  undefined,
  'runner_upgrade',
  'runner_restarted',
  'lost',
  'planned_offline',
  'start_failed',
];

/**
 * Actions with no second element reach timer with an undefined reason.
 */
const TIMER_ACTIONS: [action: string, reason?: string][] = [
  ['created'],
  ['skipped', 'session_busy'],
  ['failed', 'queue_timeout_device_offline'],
  ['cancelled', 'agent'],
  ['expired'],
  ['expiring'],
];

/**
 * These four are the two ends of the model switches below. The last three name the same model and
 * differ in src and gid, so one of the switches changes only where the model comes from.
 */
const PLUS = { model: 'gpt-6.1', src: 'gateway_issued' };
const SUBSCRIPTION = { model: 'opus-5.5', src: 'user_subscription', gid: 'sub' };
const OWN_KEY = { model: 'opus-5.5', src: 'user_api_key', gid: 'key' };
const PLAN_KEY = { model: 'opus-5.5', src: 'user_api_key', gid: 'plan-key' };

/** The events behind every kind of note and error, in groups. */
export function noteEvents(lang: Language): Record<string, Draft[]> {
  const say = (zh: string, en: string) => (lang === 'zh' ? zh : en);
  // All timers belong to the task release unless a third argument says otherwise. The last one
  // passes other, so that an expiring timer of a second task stands beside that of the first.
  const timer = (action: string, reason?: string, task_id = 'release'): Draft => {
    // 23 hours after the call, which is 82,800,000 ms. A fixed date would one day lie in the past.
    const expires_at = new Date(Date.now() + 23 * 60 * 60_000).toISOString();
    const name = say('检查发布状态', 'Check the release');
    const timer_event: TimerEventSummary = { task_id, action, name, reason, expires_at };
    return status({ status: 'timer_event', timer_event });
  };

  // Some entries depend on each other. The errors are lists of two events, hence the flat() after
  // them. In the group where the plan is there, the id held must be the same in the message and in
  // the status that clears it. The sub-session notes keep their Chinese frame and outcome in both
  // languages; only the title and the last reply are translated.
  return {
    environment: [
      ...STOPS.flatMap((reason) => turn(status({ status: 'turn_stopped', reason }))),
      ...INTERRUPTIONS.flatMap((reason) => turn(status({ status: 'run_interrupted', reason }))),
      status({ status: 'run_interrupted', reason: 'planned_offline' }),
      ...turn({
        type: 'error',
        payload: {
          code: 'runner_upgrading',
          message: say(
            '云主机正在更新，约一分钟后自动继续',
            'Updating. Work continues in a minute',
          ),
        },
      }),
    ],
    timers: [
      ...TIMER_ACTIONS.map(([action, reason]) => timer(action, reason)),
      timer('expiring', undefined, 'other'),
      message({
        role: 'user',
        text: say('看一下发布进行到哪一步了', 'See how far the release has got'),
        trigger: 'timer',
        timer: { name: say('检查发布状态', 'Check the release') },
      }),
    ],
    models: [
      { from: PLUS, to: SUBSCRIPTION, compacted: true },
      { from: SUBSCRIPTION, to: OWN_KEY, compacted: false },
      { from: OWN_KEY, to: PLUS, compacted: false, compact_result: 'context_too_large' },
      { from: PLUS, to: PLAN_KEY, compacted: false, compact_result: 'skipped' },
    ].map((model_switch) => status({ status: 'model_switched', model_switch })),
    moves: [
      { kind: 'moved_run', from_group: 'none', to_group: 'web', run_project_id: 'web' },
      { kind: 'to_recent', from_group: 'web', to_group: 'none', run_project_id: 'web' },
      { kind: 'filed', from_group: 'none', to_group: 'gone', run_project_id: 'none' },
    ].map((regroup) => status({ status: 'session_regrouped', regroup })),
    hints: [
      status({ status: 'egress_guard', egress_guard: { kind: 'blocked' } }),
      status({ status: 'desktop_control_ended', desktop_control: { duration_seconds: 200 } }),
      ...turn(
        { type: 'error', payload: { code: 'plugin_skipped' } },
        {
          type: 'error',
          payload: {
            code: 'github_no_repo_access',
            message: say(
              'GitHub 没有授权访问 lin/tea-shop（https://github.com/settings/installations）',
              'GitHub hasn’t granted access to lin/tea-shop (https://github.com/settings/installations)',
            ),
          },
        },
      ),
    ],
    errors: [
      error('credential_missing'),
      error(
        'model_overloaded',
        '调用模型失败（502，上游 api.example.com，响应：{"error":"busy"}）',
      ),
      error(),
      turn(status({ status: 'run_failed' })),
      error('quota_exhausted', 'You’ve hit your session limit · resets 5pm (UTC)'),
    ].flat(),
    plan: [
      ...['first', 'last'].map((clientMsgId) =>
        message({
          role: 'user',
          text: say('把网站部署到云主机', 'Deploy the site to the cloud server'),
          clientMsgId,
          delivery_state: 'awaiting_plan',
        }),
      ),
    ],
    'plan is there': [
      message({ role: 'user', text: '…', clientMsgId: 'held', delivery_state: 'awaiting_plan' }),
      status({
        status: 'plan_gate',
        plan_gate: { state: 'cleared', client_msg_ids: ['held'] },
      }),
    ],
    'sub-sessions': ['本轮已完成', '在等你处理（需要用户在子会话里答复）', '本轮运行失败'].map(
      (word) =>
        message({
          role: 'user',
          text: `〔子会话「${say('核对价格表', 'Compare the price lists')}」${word}〕最后回复：${say('4 件商品价格不一致', '4 of 86 prices differ')}。\n（session_id: kid）`,
          clientMsgId: `spawn-note:kid:${word}`,
        }),
    ),
  };
}
