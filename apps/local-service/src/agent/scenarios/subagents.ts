/*
 * Scripts subagents: two side by side with a nested third, a crew of eight, and one that outlives
 * its turn. Each subagent is a `Task` tool call whose id stays the same from start to end, so
 * later events update the earlier ones. Work done inside a subagent names that id in
 * `parent_tool_use_id`, and nesting works the same way. `subagent` builds these events, and
 * `member` wraps it for the crew.
 */
import type { SubagentRecord, ToolPayload } from '@qd/contracts/events.ts';
import {
  call,
  fromNow,
  RUN_ID,
  say,
  status,
  think,
  turn,
  type ScenarioEvent,
  type Scripted,
} from '../scenario.ts';

/**
 * Holds what stays the same for the call `review`; each event spreads it and adds the state of the
 * moment. The nested `limits` call names `review` as its parent, so that id has to match in all of
 * them.
 */
const review: Scripted<SubagentRecord> = {
  description: { zh: '检查下单接口', en: 'Review the order API' },
  agent_type: 'reviewer',
  order: 1,
  brief: {
    zh: '逐个检查 src/orders 下的接口：输入校验、错误码、重复提交。只报告，不改代码。',
    en: 'Go through the endpoints in src/orders: input checks, error codes, double submits. Report only, change nothing.',
  },
  model: 'claude-opus-5-5',
  effort: 'high',
};
/**
 * This one passes through more states than the other: queued, running, waiting, then failed.
 * `started_at` is added only when it leaves the queue, and `ended_at` when it fails.
 */
const tests: Scripted<SubagentRecord> = {
  description: { zh: '补下单测试', en: 'Write the missing order tests' },
  agent_type: 'tester',
  order: 2,
  model: 'claude-haiku-5-5',
};

/** Two subagents side by side; the first hands a part of its work to a third. */
export const subagents = turn(
  think(
    {
      zh: '检查和补测试互不影响，可以同时做。',
      en: 'The review and the tests don’t depend on each other, so both can run at once.',
    },
    1_200,
  ),
  subagent('review', { ...review, state: 'running' }),
  subagent('tests', { ...tests, state: 'queued' }),
  call('list', 'Glob', { pattern: 'src/orders/**' }, 'src/orders/create.js\nsrc/orders/list.js', {
    parent_tool_use_id: 'review',
  }),
  say(
    {
      zh: '两个接口都没有限制请求频率，交给专门的检查看一下。',
      en: 'Neither endpoint limits its callers. I’ll have that looked at separately.',
    },
    { parent_tool_use_id: 'review' },
  ),
  subagent(
    'limits',
    {
      state: 'running',
      description: { zh: '检查频率限制', en: 'Check the rate limits' },
      agent_type: 'security',
    },
    { parent: 'review' },
  ),
  subagent('tests', { ...tests, state: 'running', started_at: fromNow(0) }),
  call('grep', 'Grep', { pattern: 'rateLimit' }, 'src/middleware.js:14: // TODO rateLimit', {
    parent_tool_use_id: 'limits',
  }),
  think(
    { zh: '限流只写了注释，没有实现。', en: 'There is only a comment where the limit should be.' },
    800,
    { parent_tool_use_id: 'limits' },
  ),
  subagent(
    'limits',
    {
      state: 'completed',
      summary: { zh: '没有频率限制。', en: 'There are no rate limits.' },
    },
    { parent: 'review', phase: 'finished' },
  ),
  call(
    'write',
    'Write',
    { file_path: 'test/orders.test.js' },
    { zh: '已写入 64 行', en: 'Wrote 64 lines' },
    { parent_tool_use_id: 'tests', path: 'test/orders.test.js' },
  ),
  subagent('tests', { ...tests, state: 'waiting' }, { phase: 'output' }),
  subagent(
    'review',
    {
      ...review,
      state: 'completed',
      duration_ms: 9_400,
      summary: {
        zh: '两处问题：重复提交会生成两张订单；没有频率限制。',
        en: 'Two problems: a double submit creates two orders, and there are no rate limits.',
      },
    },
    { phase: 'finished' },
  ),
  subagent(
    'tests',
    {
      ...tests,
      state: 'failed',
      ended_at: fromNow(0),
      summary: {
        zh: '测试库连不上，测试没有跑完。',
        en: 'The test database was unreachable, so the tests didn’t finish.',
      },
      files: [{ path: 'test/orders.test.js', added: 64, removed: 0 }],
    },
    { phase: 'failed' },
  ),
  subagent(
    'docs',
    {
      state: 'stopped',
      description: { zh: '更新接口文档', en: 'Update the API reference' },
      agent_type: 'writer',
    },
    { phase: 'finished' },
  ),
  say({
    zh: '检查完成，有两处要修：\n\n1. 重复提交会生成两张订单\n2. 下单接口没有频率限制\n\n测试已写好，但测试库连不上，还没跑通。',
    en: 'The review is done. Two things need fixing:\n\n1. A double submit creates two orders\n2. The order endpoints have no rate limits\n\nThe tests are written but haven’t passed yet, because the test database was unreachable.',
  }),
);

/** Whom the agent sends out at once, in the order of their start. */
const members = {
  search: { zh: '加快商品搜索', en: 'Make the product search faster' },
  prices: { zh: '核对价格换算', en: 'Check how prices are converted' },
  mails: { zh: '改写订单邮件', en: 'Rewrite the order e-mails' },
  images: { zh: '压缩商品图片', en: 'Compress the product pictures' },
  access: { zh: '检查键盘操作', en: 'Check the shop by keyboard' },
  stock: { zh: '修复库存同步', en: 'Mend the stock updates' },
  logs: { zh: '整理错误日志', en: 'Sort the error log' },
  guide: { zh: '补充部署说明', en: 'Complete the deployment guide' },
};
/**
 * Taken from the keys of `members`, so a mistyped id in the crew is a type error.
 */
type Member = keyof typeof members;
/**
 * `Object.keys` returns plain strings, hence the cast. It keeps the order in which the keys are
 * written, which gives `search` place 1 and `guide` place 8. The constant has to stand above
 * `crew`, because `member` reads it while that list is being built.
 */
const memberIds = Object.keys(members) as Member[];

/** More subagents than there are colours, with every kind of end. */
export const crew = turn(
  say({
    zh: '这八件事互不影响，我让八个子代理同时做。',
    en: 'These eight jobs don’t depend on each other, so eight subagents do them at once.',
  }),
  memberIds.map((id) => member(id, { state: 'running' })),
  call('index', 'Read', { file_path: 'src/search.js' }, 'export function search(words) {', {
    parent_tool_use_id: 'search',
    path: 'src/search.js',
  }),
  subagent(
    'measure',
    {
      state: 'running',
      description: { zh: '测量搜索用时', en: 'Time the search' },
      agent_type: 'tester',
    },
    { parent: 'search' },
  ),
  call('time', 'Bash', { command: 'node bench/search.js' }, '212 ms → 31 ms', {
    parent_tool_use_id: 'measure',
    ms: 1_500,
  }),
  subagent(
    'measure',
    {
      state: 'completed',
      summary: { zh: '从 212 毫秒降到 31 毫秒。', en: '31 ms, down from 212.' },
    },
    { parent: 'search', phase: 'finished' },
  ),
  call('edit', 'Edit', { file_path: 'src/search.js' }, '+18 −7', {
    parent_tool_use_id: 'search',
    path: 'src/search.js',
  }),
  member('prices', { state: 'completed' }),
  member('stock', {
    state: 'failed',
    summary: { zh: '仓库接口没有响应。', en: 'The warehouse didn’t answer.' },
  }),
  member('mails', { state: 'stopped' }),
  member('search', {
    state: 'completed',
    summary: {
      zh: '搜索快了将近七倍：先查索引，再读商品。',
      en: 'The search is nearly seven times as fast: it asks the index before it reads products.',
    },
    files: [
      { path: 'src/search.js', added: 18, removed: 7 },
      { path: 'src/searchIndex.js', added: 46, removed: 0 },
    ],
  }),
  member('images', { state: 'completed' }),
  member('access', { state: 'completed' }),
  member('logs', { state: 'completed' }),
  member('guide', { state: 'completed' }),
  {
    type: 'plan',
    payload: {
      plan_id: 'crew',
      items: [
        { id: '1', title: members.search, status: 'completed' },
        { id: '2', title: members.stock, status: 'failed' },
        { id: '3', title: members.mails, status: 'pending' },
      ],
    },
  },
  say({
    zh: '六件事做完了，搜索从 212 毫秒降到 31 毫秒。库存同步没有修好，因为仓库接口没有响应；订单邮件的改写中途停了。',
    en: 'Six of the eight are done; the search takes 31 ms instead of 212. The stock updates are still broken, because the warehouse didn’t answer, and the e-mails were stopped half way.',
  }),
);

/**
 * Makes the start or end event of one crew member. The fields of `record` are spread last, so a
 * caller can override the defaults, such as the model. Subagents outside the crew, like `measure`,
 * go straight to `subagent` because they have no place in the order.
 */
function member(id: Member, record: Scripted<SubagentRecord>): ScenarioEvent {
  // `indexOf` counts from 0 and the order from 1: `mails` is at index 2 and gets 3. The type of
  // `id` rules out a -1. Start and end events work out the same number, so a member keeps its
  // place.
  const order = memberIds.indexOf(id) + 1;
  // Every state but `running` counts as finished here, `stopped` included. `failed` gets a phase
  // of its own further down.
  const phase = record.state === 'running' ? 'started' : 'finished';
  // Members with an odd order get a high effort: `search`, `mails`, `access` and `logs`. For the
  // others the spread of `false` adds no key, so the crew shows subagents both with and without an
  // effort.
  return subagent(
    id,
    {
      order,
      description: members[id],
      model: 'sonata-5',
      ...(order % 2 === 1 && { effort: 'high' }),
      ...record,
    },
    { phase: record.state === 'failed' ? 'failed' : phase },
  );
}

/**
 * Spread into both the start and the end of `crawl`, so the last event still says that it ran in
 * the background. In `background` its calls are spread straight into the list, outside any `turn`,
 * because they happen after the first turn has completed. The message with the trigger `subagents`
 * then opens the second turn.
 */
const crawl: Scripted<SubagentRecord> = {
  background: true,
  description: { zh: '检查全站链接', en: 'Check every link on the site' },
  task_type: 'local_workflow',
  workflow_name: 'link-check',
  order: 1,
};

/** A subagent that works on after its turn has ended, and whose result starts another turn. */
export const background = [
  ...turn(
    subagent('crawl', { ...crawl, state: 'running' }),
    say({
      zh: '链接检查在后台运行，你可以继续做别的，结束后我会告诉你。',
      en: 'The link check runs in the background. Carry on; I’ll report when it’s done.',
    }),
    status({ status: 'turn_completed' }),
  ),
  ...call(
    'fetch',
    'WebFetch',
    { url: 'https://shop.example.com/sitemap.xml' },
    { zh: '共 212 个页面', en: '212 pages' },
    { parent_tool_use_id: 'crawl', ms: 3_000 },
  ),
  ...call('check', 'Bash', { command: 'node tools/check-links.js' }, '212 pages, 3 broken links', {
    parent_tool_use_id: 'crawl',
    ms: 3_000,
  }),
  subagent(
    'crawl',
    {
      ...crawl,
      state: 'completed',
      summary: { zh: '212 个页面，3 个失效链接。', en: '212 pages, 3 broken links.' },
    },
    { phase: 'finished' },
  ),
  {
    type: 'message',
    payload: {
      role: 'user',
      text: {
        zh: '后台任务已结束：检查全站链接',
        en: 'Background task finished: Check every link on the site',
      },
      trigger: 'subagents',
      clientMsgId: `subagents-${RUN_ID}`,
    },
  },
  ...turn(
    // A late step of the subagent, which belongs to a call of the turn before.
    call('report', 'Write', { file_path: 'links.md' }, '+3', {
      parent_tool_use_id: 'crawl',
      path: 'links.md',
    }),
    say({
      zh: '链接检查完成：212 个页面里有 3 个失效链接，都在“关于我们”页，清单写在 `links.md`。',
      en: 'The link check is done: 3 of 212 pages have a broken link, all linked from “About us”. The list is in `links.md`.',
    }),
  ),
] satisfies ScenarioEvent[];

/**
 * Builds one event of a `Task` call. The phase and the record's state are set separately and need
 * not say the same: a queued subagent is already `started` as a call, and a waiting one reports
 * through `output`. Without options the event is a start at the top level, with
 * `parent_tool_use_id` left `undefined`.
 */
function subagent(
  tool_call_id: string,
  record: Scripted<SubagentRecord>,
  { phase = 'started', parent }: { phase?: ToolPayload['phase']; parent?: string } = {},
): ScenarioEvent {
  // The record goes in as given, with nothing carried over from earlier events of the call. The
  // final event of `limits`, for instance, has only a state and a summary, so its description has
  // to be taken from the start event.
  return {
    type: 'tool',
    payload: { tool_call_id, tool: 'Task', phase, parent_tool_use_id: parent, subagent: record },
    afterMs: 700,
  };
}
