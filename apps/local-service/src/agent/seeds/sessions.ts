/*
 * Lists sample sessions as data: what a session list shows of each, and a function that yields the
 * exchanges of its history. The answers are scripted from shared scenarios or from small turns
 * written in place, in the shape that recordHistory takes. The fields describe the state that the
 * history leads to, and nothing here derives one from the other, so a change to one side needs a
 * look at the other.
 */
import type { Session } from '@qd/contracts/session.ts';
import { say, status, think, turn } from '../scenario.ts';
import { markdown } from '../scenarios/answers.ts';
import { errors } from '../scenarios/errors.ts';
import { plan } from '../scenarios/plans.ts';
import { crew, subagents } from '../scenarios/subagents.ts';
import { longSession } from './longSession.ts';
import type { Exchange } from './record.ts';

export interface SampleSession {
  /**
   * Other samples refer to these ids by plain strings: the schedules name s_orders, s_search and
   * s_review, the sync settings s_orders, and the fork s_caching. Rename them together.
   */
  id: string;
  title: string;
  /** How long ago it began. */
  hoursAgo: number;
  /**
   * Only what differs from an ordinary session; the rest is left to whoever builds the full one.
   */
  fields: Partial<Session>;
  /**
   * A function, so that a long history is made only when somebody asks for it, and a list of
   * sessions costs little.
   */
  exchanges: () => Iterable<Exchange>;
  /** Messages that wait; the held ones until the user sends them on. */
  queue?: { text: string; isHeld?: boolean }[];
}

/**
 * In hours, to go with hoursAgo: 16 * DAY is 384 hours.
 */
const DAY = 24;

/** Sessions in all the states that a list of them shows. */
export const SAMPLE_SESSIONS: SampleSession[] = [
  {
    id: 's_orders',
    title: '茶铺网店日常维护',
    hoursAgo: 16 * DAY,
    // Too long for some models, which get a summary of it.
    fields: { project_id: 'p_tea_shop', pinned: true, context_tokens: 170_000 },
    // The seed is fixed, and the record of this session is by far the largest here, which makes
    // the delay until the call worthwhile.
    exchanges: () => longSession({ length: 5_000, seed: 7 }),
  },
  {
    id: 's_notes',
    title: '给订单加上备注',
    hoursAgo: 0.2,
    fields: { project_id: 'p_tea_shop', state: 'waiting' },
    // The script breaks off at a request for approval with no status after it, which is what the
    // waiting state stands for.
    exchanges: () => [
      {
        text: '给订单 orderTotal 加上备注，先记下要改哪些地方',
        language: 'zh',
        answer: turn(
          think('需要找到 orderTotal 的位置，记到项目里再提交。提交之前问一下用户。', 2_100),
          {
            type: 'approval',
            payload: {
              approval_id: 'commit',
              kind: 'permission',
              tool: 'Bash',
              detail: 'git commit NOTES.md',
            },
          },
        ),
      },
    ],
  },
  {
    id: 's_review',
    title: '检查下单接口',
    hoursAgo: 5,
    fields: { project_id: 'p_tea_shop' },
    exchanges: () => [
      { text: '检查一下下单接口，顺便补上测试', language: 'zh', answer: subagents },
    ],
  },
  {
    id: 's_search',
    title: '加快商品搜索',
    hoursAgo: 4,
    fields: {
      project_id: 'p_tea_shop',
      git_branch: 'faster-search',
      git_ahead: 2,
      pull_request: { url: 'https://git.example.com/tea-shop/pull/12', number: 12 },
    },
    // The crew scenario gets its closing status here, since that status carries details of this
    // session alone. Its git_branch repeats the one in the fields above, and the two must agree.
    exchanges: () => [
      {
        text: '搜索太慢了，想办法加快，顺便把手头的小问题都处理掉',
        language: 'zh',
        answer: [
          ...crew,
          status({
            status: 'turn_completed',
            git_branch: 'faster-search',
            sources: [
              { kind: 'web', url: 'https://docs.example.com/search', title: '倒排索引入门' },
              { kind: 'web', url: 'https://docs.example.com/words', title: '中文分词' },
              { kind: 'file', url: 'src/search.js', title: 'search.js' },
            ],
          }),
        ],
      },
    ],
  },
  {
    id: 's_import',
    title: 'Move the trails to a database',
    hoursAgo: 3,
    fields: { project_id: 'p_trail_notes' },
    exchanges: () => [
      { text: 'Move the old data to the new database', language: 'en', answer: plan },
    ],
  },
  {
    id: 's_hours',
    title: 'Show hours and minutes',
    hoursAgo: 2 * DAY,
    fields: { project_id: 'p_trail_notes', last_turn_outcome: 'stopped' },
    // The text stops in the middle of a sentence because the user stopped the turn;
    // last_turn_outcome above says the same.
    exchanges: () => [
      {
        text: 'Show 2 h 30 min instead of 2.5 h',
        language: 'en',
        answer: turn(
          say(
            'The times come from `walkingTime` in `src/trails.js`. I’ll add a function that writes',
          ),
          status({ status: 'turn_stopped', reason: 'user_stopped' }),
        ),
      },
    ],
  },
  {
    id: 's_outage',
    title: 'Tell what is down in the page title',
    hoursAgo: 7,
    fields: { project_id: 'p_status_page', last_turn_outcome: 'failed' },
    exchanges: () => [
      { text: 'Put the number of failing services into the title', language: 'en', answer: errors },
    ],
  },
  {
    id: 's_asleep',
    title: '状态页改成中文',
    hoursAgo: 6 * DAY,
    fields: {
      project_id: 'p_status_page',
      state: 'suspended',
      suspend_reason: 'planned_offline',
    },
    // The turn is complete before the interruption, which asks for a delay of 3,600,000 ms, an
    // hour, in place of the 300 ms that recordHistory takes by default. So the session sleeps with
    // no work left half done.
    exchanges: () => [
      {
        text: '把页面上的文字改成中文',
        language: 'zh',
        answer: turn(
          say('页面标题和三个服务的状态都改成中文了。'),
          status({ status: 'turn_completed' }),
          status({ status: 'run_interrupted', reason: 'planned_offline' }, { afterMs: 3_600_000 }),
        ),
      },
    ],
  },
  {
    id: 's_archived',
    title: 'Colours for the status page',
    hoursAgo: 9 * DAY,
    fields: { project_id: 'p_status_page', state: 'archived' },
    exchanges: () => [
      {
        text: 'Which red reads well on white?',
        language: 'en',
        answer: turn(
          say('`#b3261e` has a contrast of 6.5 to 1 on white, enough for text of any size.'),
          status({ status: 'turn_completed' }),
        ),
      },
    ],
  },
  {
    id: 's_caching',
    title: 'How long may a shop cache?',
    hoursAgo: 26,
    fields: { standalone: true },
    // The fork in specialSessions.ts repeats this exchange as its first one. Change text, language
    // or answer in both places, or the copy no longer matches its parent.
    exchanges: () => [
      { text: 'What can a small shop keep in a cache?', language: 'en', answer: markdown },
    ],
  },
];
