/*
 * Plays errors of the agent and what becomes of the turn after them. An error event doesn't settle
 * that by itself: in `upgrade` and `hints` the agent goes on talking, while in `errors` and
 * `fallback` a `run_failed` status follows and ends the turn. `fallback` then changes the model
 * source in the session's record and sends a user message marked `auto_resume` before a second
 * turn starts. `errors` makes a whole turn out of each pair of code and message.
 */
import { RUN_ID, say, status, turn, type ScenarioEvent, type TextPair } from '../scenario.ts';

/** The cloud server is updated in the middle of the work, which then goes on. */
export const upgrade = turn(
  error('runner_upgrading', {
    zh: '云主机正在更新，约一分钟后自动继续',
    en: 'Your cloud server is being updated. Work continues in about a minute',
  }),
  {
    ...say({
      zh: '更新完成，接着刚才的步骤继续。',
      en: 'The update is done. Picking up where I left off.',
    }),
    afterMs: 3_000,
  },
);

/** The subscription is used up, and the next model source takes over by itself. */
export const fallback = [
  ...turn(
    say({ zh: '正在整理测试报告。', en: 'Putting the test report together.' }),
    error('quota_exhausted', {
      zh: '订阅的用量已用完，5 小时后恢复',
      en: 'Your subscription’s usage limit is reached. It resets in 5 hours',
    }),
    status({ status: 'run_failed' }),
  ),
  status(
    {
      status: 'model_switched',
      model_switch: {
        reason: 'auto_fallback',
        from: { model: 'claude-opus-5-5', src: 'user_subscription', gid: 'sa_studio' },
        to: { model: 'claude-opus-5-5', src: 'gateway_issued' },
        compacted: false,
        compact_result: 'skipped',
      },
    },
    {
      session: {
        model: 'claude-opus-5-5',
        credential_source: 'gateway_issued',
        subscription_provider: undefined,
        source_ref: undefined,
      },
    },
  ),
  {
    type: 'message',
    payload: {
      role: 'user',
      text: { zh: '继续刚才没有完成的任务', en: 'Continue the task that was interrupted' },
      auto_resume: true,
      clientMsgId: `qd_auto_resume_${RUN_ID}`,
    },
  },
  ...turn(
    say({
      zh: '测试报告好了：312 项通过，2 项跳过。',
      en: 'The test report is ready: 312 passed, 2 skipped.',
    }),
  ),
] satisfies ScenarioEvent[];

/** Errors that stop nothing: the agent tells of each and goes on. */
export const hints = turn(
  error('plugin_skipped', {
    zh: '插件“表格工具”没有加载：版本过旧',
    en: 'The plugin “Sheet tools” wasn’t loaded: its version is too old',
  }),
  error('github_no_repo_access', {
    zh: 'GitHub 没有授权访问 lin/tea-shop（https://github.com/settings/installations）',
    en: 'GitHub hasn’t granted access to lin/tea-shop (https://github.com/settings/installations)',
  }),
  error('image_download_failed', { zh: '图片下载失败', en: 'The image could not be downloaded' }),
  say({
    zh: '没有用到这个插件和仓库，其余都做完了。图片没能读取，重新上传后我再看。',
    en: 'I needed neither the plugin nor the repository, so everything else is done. The image couldn’t be read; upload it again and I’ll take a look.',
  }),
);

/** Each ends its turn. */
export const errors = (
  [
    ['quota_exhausted', { zh: '本月额度已用完', en: 'This month’s usage limit is reached' }],
    [
      'rate_limited',
      { zh: '请求过于频繁，请稍后再试', en: 'Too many requests. Try again in a moment' },
    ],
    ['credential_missing'],
    [
      'subscription_expired',
      { zh: '订阅已到期，续订后继续', en: 'Your subscription has expired. Renew it to continue' },
    ],
    [
      'model_overloaded',
      { zh: '模型暂时繁忙（错误 529）', en: 'The model is overloaded right now (error 529)' },
    ],
    [undefined],
  ] satisfies [code?: string, message?: TextPair][]
).flatMap(([code, message]) => turn(error(code, message), status({ status: 'run_failed' })));

/** The turn counts as completed, though the agent did nothing after its error. */
export const faulty = turn(
  say({ zh: '正在打开供应商的价目表。', en: 'Opening the supplier’s price list.' }),
  error('tool_failed', {
    zh: '价目表要求输入新密码',
    en: 'The price list asks for a new password',
  }),
);

/**
 * Both parts may be missing, to show errors that explain little or nothing. The JSON round trip in
 * `perform` drops undefined fields: `credential_missing` is stored with its code alone, and the
 * last entry of `errors` as an empty payload. A message is stored in the run's language. The lists
 * above call this while the module loads, which works because function declarations are hoisted.
 */
function error(code?: string, message?: TextPair): ScenarioEvent {
  // The pause is the same for each error and adds to those of its neighbours: in `upgrade` the
  // answer begins no sooner than 900 + 3,000 = 3,900 ms after the turn's start, and the three
  // errors of `hints` take 2,700 ms.
  return { type: 'error', payload: { code, message }, afterMs: 900 };
}
