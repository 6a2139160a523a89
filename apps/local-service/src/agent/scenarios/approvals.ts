/*
 * Builds the scenarios in which the agent stops for the user: permissions, questions, help at the
 * desktop, secrets. A list is put together once, when the module loads, and holds the replies to
 * the different answers side by side; `ifAnswered` marks them with `when`, so that playback skips
 * those that don't fit the latest answer. An event without `when` plays after either answer, which
 * is how the closing `say` of several lists is reached. Ids such as `ask` or `key` recur from list
 * to list, because `perform` adds the run's id to them. `ask` and `decided` build the steps that
 * repeat within a list.
 */
import {
  call,
  fromNow,
  ifAnswered,
  say,
  status,
  think,
  turn,
  type ScenarioEvent,
} from '../scenario.ts';

/** The agent runs a command that needs the user's permission. */
export const permission = turn(
  think(
    {
      zh: '要先把数据库迁移跑起来，这会改动表结构，得先问一下。',
      en: 'The migration has to run first. It changes the tables, so I need to ask.',
    },
    1_400,
  ),
  {
    type: 'approval',
    payload: {
      approval_id: 'migrate',
      kind: 'permission',
      tool: 'Bash',
      detail: 'npm run db:migrate -- --to 0042_add_order_notes',
    },
  },
  ifAnswered(
    'allow',
    call(
      'migrate',
      'Bash',
      { command: 'npm run db:migrate -- --to 0042_add_order_notes' },
      'Applying 0042_add_order_notes … done (1 table changed)',
      { ms: 1_800 },
    ),
    say({
      zh: '迁移已完成，`orders` 表多了 `notes` 列，现有数据没有变化。',
      en: 'The migration is done: `orders` has a new `notes` column, and the existing rows are unchanged.',
    }),
  ),
  ifAnswered(
    'deny',
    say({
      zh: '没有执行迁移。我可以先生成一份只读的差异报告，你看过再决定。',
      en: 'I didn’t run the migration. I can write a read-only report of the differences first, so that you can decide.',
    }),
  ),
);

/** An e-mail is confirmed each time: it never falls under a rule for the whole task. */
export const mail = turn(
  think(
    {
      zh: '发布说明写好了，发出去之前请用户确认。',
      en: 'The release notes are ready. The user confirms before they go out.',
    },
    900,
  ),
  {
    type: 'approval',
    payload: {
      approval_id: 'mail',
      kind: 'permission',
      tool: 'send_email',
      action: { type: 'send_email' },
      detail: {
        zh: '收件人：anna@example.com\n抄送：team@example.com\n主题：2.4 版本发布说明\n正文：\nAnna，你好：\n\n2.4 版本今天下午 3 点发布，主要是订单备注和更快的搜索。\n\n有问题直接回复这封邮件。',
        en: 'To: anna@example.com\nCc: team@example.com\nSubject: Release notes for 2.4\nBody:\nHi Anna,\n\n2.4 goes out today at 3 pm with order notes and a faster search.\n\nJust reply if anything is unclear.',
      },
    },
  },
  ifAnswered(
    'allow',
    say({
      zh: '邮件已发给 Anna，并抄送了团队。',
      en: 'The e-mail went to Anna, with the team in copy.',
    }),
  ),
  ifAnswered(
    'deny',
    say({
      zh: '邮件没有发出，草稿保留在 `release/2.4.md`。',
      en: 'Nothing was sent. The draft stays in `release/2.4.md`.',
    }),
  ),
);

/** One question with a few answers to choose from. */
export const question = turn(
  {
    type: 'tool',
    payload: {
      tool_call_id: 'ask',
      tool: 'AskUserQuestion',
      phase: 'started',
      input: { question: 'date format' },
    },
  },
  {
    type: 'approval',
    payload: {
      approval_id: 'ask',
      kind: 'question',
      tool_call_id: 'ask',
      question: {
        zh: '导出文件里的日期用哪种格式？',
        en: 'Which date format should the export use?',
      },
      options: ['2026-03-09', '09.03.2026', '3/9/2026'],
    },
  },
  ifAnswered(
    'answer',
    say({
      zh: '好的，导出会用这个格式，已有的导出文件不受影响。',
      en: 'Thanks. The export uses that format from now on; existing files stay as they are.',
    }),
  ),
  ifAnswered(
    'deny',
    say({ zh: '那就保持现在的格式。', en: 'Then the export keeps its present format.' }),
  ),
);

/** Several questions at once: one answer, several answers, and a secret. */
export const questions = turn(
  {
    type: 'tool',
    payload: { tool_call_id: 'ask', tool: 'AskUserQuestion', phase: 'started', input: {} },
  },
  {
    type: 'approval',
    payload: {
      approval_id: 'ask',
      kind: 'question',
      tool_call_id: 'ask',
      questions: [
        {
          question_id: 'region',
          header: { zh: '地区', en: 'Region' },
          question: { zh: '先在哪个地区上线？', en: 'Which region goes live first?' },
          options: [
            {
              label: { zh: '华东', en: 'Europe' },
              description: { zh: '用户最多，晚高峰明显', en: 'Most users, busy evenings' },
            },
            {
              label: { zh: '华南', en: 'Asia' },
              description: { zh: '流量平稳，适合试运行', en: 'Steady traffic, good for a trial' },
            },
          ],
          allow_other: false,
        },
        {
          question_id: 'channels',
          header: { zh: '通知', en: 'Notices' },
          question: {
            zh: '上线后通知谁？可以多选。',
            en: 'Who hears about it? Choose as many as you like.',
          },
          options: [
            { label: { zh: '客服', en: 'Support' } },
            { label: { zh: '运营', en: 'Operations' } },
            { label: { zh: '全部用户', en: 'All users' } },
          ],
          multi_select: true,
        },
        {
          question_id: 'token',
          header: { zh: '令牌', en: 'Token' },
          question: { zh: '部署令牌是什么？', en: 'What is the deployment token?' },
          secret: true,
        },
      ],
    },
  },
  ifAnswered(
    'answer',
    say({
      zh: '信息齐了。我会按你选的地区先上线，再发通知；令牌只在这次部署里使用。',
      en: 'That’s all I need. I’ll start with the region you chose and send the notices afterwards. The token is used for this deployment only.',
    }),
  ),
  ifAnswered('deny', say({ zh: '好的，先不上线。', en: 'All right, nothing goes live for now.' })),
);

/** A step that only the user can do, on the machine's desktop. */
export const desktopHelp = turn(
  call(
    'open',
    'desktop_screenshot',
    {},
    { zh: '登录页要求两步验证', en: 'The sign-in page asks for a second factor' },
  ),
  {
    type: 'approval',
    payload: {
      approval_id: 'login',
      kind: 'desktop_help',
      detail: {
        zh: '应用商店后台要求输入手机验证码。请在云主机的浏览器里完成登录。',
        en: 'The store’s console wants a code from your phone. Please finish signing in, in the cloud server’s browser.',
      },
    },
  },
  status({ status: 'desktop_control_ended', desktop_control: { duration_seconds: 95 } }),
  say({
    zh: '谢谢，已经能看到后台了。截图和版本说明都更新好了。',
    en: 'Thank you, the console is open. Screenshots and release notes are up to date.',
  }),
);

/** Lapses after a while when nobody answers. */
export const sensitivePath = turn(
  {
    type: 'approval',
    payload: {
      approval_id: 'keys',
      kind: 'sensitive_path',
      tool: 'mcp__qd_local__exec',
      expires_at: fromNow(60_000),
      sensitive_path: {
        reason: {
          zh: '推送失败，需要看一下 SSH 配置里用的是哪把密钥。',
          en: 'The push failed. I need to see which key the SSH settings use.',
        },
        machine_name: 'Lin’s laptop',
        path: '~/.ssh/config',
        op: 'exec',
        command: 'ssh -G git.example.com',
      },
    },
  },
  ifAnswered(
    'allow',
    say({
      zh: '找到了：配置里指向一把已删除的密钥。改成 `id_ed25519` 就能推送。',
      en: 'Found it: the settings name a key that no longer exists. With `id_ed25519` the push works.',
    }),
  ),
  ifAnswered(
    'deny',
    say({
      zh: '没有读取任何密钥或配置。你可以自己运行 `ssh -G git.example.com` 看看 `identityfile` 一行。',
      en: 'I read no keys and no settings. You can run `ssh -G git.example.com` yourself and look at the `identityfile` line.',
    }),
  ),
);

/**
 * Asks for a value that the agent lacks, here a key for maps. The payload carries the reason, a
 * label and the name `MAPS_API_KEY`, but no field for the key itself, and neither reply repeats
 * it. The branch for success waits for `answer`, not for `allow` as with permissions; a reply
 * marked `allow` would be skipped when the user enters a key. After `deny` the second text plays
 * instead, so the turn has a closing answer in both cases. `perform` picks one language for the
 * label and the reason, while `env_name` passes through unchanged.
 */
export const secretRequest = turn(
  {
    type: 'approval',
    payload: {
      approval_id: 'key',
      kind: 'secret_request',
      secret_request: {
        reason: {
          zh: '地图接口需要密钥才能返回数据。',
          en: 'The map service answers only with a key.',
        },
        label: { zh: '地图服务密钥', en: 'Map service key' },
        env_name: 'MAPS_API_KEY',
      },
    },
  },
  ifAnswered(
    'answer',
    say({ zh: '密钥已就位，地图能正常加载了。', en: 'The key is in place and the map loads.' }),
  ),
  ifAnswered(
    'deny',
    say({
      zh: '先跳过地图，页面会显示门店地址列表。',
      en: 'I left the map out. The page lists the shops’ addresses instead.',
    }),
  ),
);

/** Requests that were decided at once by the permission mode, on the user's computer, by a rule. */
export const decidedElsewhere = turn(
  decided('system'),
  decided('local'),
  decided('runner', 'session'),
  say({ zh: '三次构建都通过了。', en: 'All three builds passed.' }),
);

/**
 * An approval together with its outcome, which the scenario supplies itself, so no `ifAnswered`
 * branches follow. The name of whoever decided doubles as the approval's id: `system`, `local` and
 * `runner` give three separate requests in one list, but calling this twice with the same name
 * there would repeat an id. Without `approval_scope` the field is undefined, and the JSON round
 * trip in `perform` drops it; of the three calls, the last alone stores `session`. It has to stay
 * a function declaration, since `decidedElsewhere` above calls it while the module is still
 * loading.
 */
function decided(answered_by: string, approval_scope?: 'session'): ScenarioEvent[] {
  // The constant bears the field's name so that both events below can take it in shorthand and
  // can't drift apart. `perform` adds the run's id to `approval_id` in each of them, but leaves
  // `answered_by` as it is. In a run with the id `r1`, the first call therefore stores `system-r1`
  // as the id in the request and in its outcome, and plain `system` as the one who answered.
  const approval_id = answered_by;
  // The order matters: the request comes first, and the status names it by its id 100 ms later.
  // That pause stands beside the payload, so it governs playback and isn't stored with the event.
  // Neither event has a `when`, so an earlier answer in the same list can't suppress them. The
  // decision is fixed to `allow`, which the closing text of `decidedElsewhere` relies on when it
  // says that the builds passed. `turn` flattens the returned list into its own.
  return [
    {
      type: 'approval',
      payload: { approval_id, kind: 'permission', tool: 'Bash', detail: 'npm run build' },
    },
    status(
      { status: 'approval_resolved', approval_id, decision: 'allow', approval_scope, answered_by },
      { afterMs: 100 },
    ),
  ];
}

/** Requests of four kinds that are all open in the end, one after another. */
export const requests = turn(
  {
    type: 'tool',
    payload: { tool_call_id: 'ask', tool: 'AskUserQuestion', phase: 'started', input: {} },
  },
  {
    type: 'approval',
    payload: {
      approval_id: 'deploy',
      kind: 'permission',
      tool: 'Bash',
      detail: 'npm run build\nnpm run deploy -- --target staging',
    },
  },
  {
    type: 'approval',
    payload: {
      approval_id: 'ask',
      kind: 'question',
      tool_call_id: 'ask',
      question: { zh: '旧版本保留多久？', en: 'How long does the old version stay?' },
      options: [
        { zh: '一天', en: 'A day' },
        { zh: '一周', en: 'A week' },
      ],
    },
    afterMs: 2_000,
  },
  {
    type: 'approval',
    payload: {
      approval_id: 'key',
      kind: 'secret_request',
      secret_request: { label: { zh: '部署密钥', en: 'Deployment key' }, env_name: 'DEPLOY_KEY' },
    },
    afterMs: 2_000,
  },
  {
    type: 'approval',
    payload: {
      approval_id: 'login',
      kind: 'desktop_help',
      detail: {
        zh: '请在云主机的浏览器里登录部署后台。',
        en: 'Please sign in to the deployment console, in the cloud server’s browser.',
      },
    },
    afterMs: 2_000,
  },
  say({
    zh: '四件事都有答复了，我按你的决定继续。',
    en: 'That settles all four. I’ll go on as you decided.',
  }),
);

/** "Allow for this task" covers the same tool from then on. Another one is still asked for. */
export const rule = turn(
  ask('install', 'Bash', 'npm install'),
  ask('build', 'Bash', 'npm run build'),
  ask('page', 'WebFetch', 'https://shop.example.com/'),
  say({ zh: '三步都处理完了。', en: 'All three steps are settled.' }),
);

/** Work on the user's own device, then a question that only words can answer. */
export const device = turn(
  ask('run', 'mcp__qd_local__exec', 'git -C ~/shop status --short'),
  ask('note', 'mcp__qd_local__write', '~/shop/NOTES.md'),
  ask('other', 'mcp__qd_local__clipboard'),
  {
    type: 'tool',
    payload: { tool_call_id: 'ask', tool: 'AskUserQuestion', phase: 'started', input: {} },
  },
  {
    type: 'approval',
    payload: {
      approval_id: 'ask',
      kind: 'question',
      tool_call_id: 'ask',
      question: {
        zh: '你设备上的项目文件夹叫什么？',
        en: 'What is the project’s folder on your device called?',
      },
    },
  },
  say({ zh: '好的，设备上的事都处理完了。', en: 'Thanks, that’s all I need from your device.' }),
);

/** A tool that runs only with the user's permission. */
function ask(id: string, tool: string, detail?: string): ScenarioEvent[] {
  // Gives three events: the request, then the start and the end of the call, which come 500 ms
  // apart. The last two play after `allow`; there is no branch for `deny`, so a refused step
  // leaves no call behind and the scenario moves on to its next event. In `rule`, refusing `build`
  // still leads to the request for `page`, whose own answer then decides about its call. The id
  // serves the approval and the call alike, and both get the same suffix in `perform`. Without a
  // detail, as for the clipboard in `device`, the field vanishes from the request and the call's
  // input is stored as an empty object.
  return [
    { type: 'approval', payload: { approval_id: id, kind: 'permission', tool, detail } },
    ...ifAnswered('allow', call(id, tool, { detail }, { zh: '完成', en: 'Done' })),
  ];
}
