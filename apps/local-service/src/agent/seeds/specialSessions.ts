/*
 * Builds the sample sessions whose state needs more explaining than the plain ones: paused for
 * various reasons, queued, run on another device, forked, or without a title or parent. It is a
 * function because one of them holds a time that lies ahead of nowMs. Most histories are a single
 * exchange made by one of two helpers at the end, finished for a completed turn and cutOff for a
 * stopped one. The result has the same shape as the entries of SAMPLE_SESSIONS.
 */
import type { Session } from '@qd/contracts/session.ts';
import type { Language } from '../../operation.ts';
import { say, status, turn } from '../scenario.ts';
import { markdown, projectPicture } from '../scenarios/answers.ts';
import type { Exchange } from './record.ts';
import type { SampleSession } from './sessions.ts';

/**
 * In milliseconds, for adding to nowMs; hoursAgo below is in plain hours.
 */
const HOUR_MS = 60 * 60_000;

/** The chat that `s_caching_fork` was copied from, with its only turn. */
const FORKED: Exchange = {
  text: 'What can a small shop keep in a cache?',
  language: 'en',
  answer: markdown,
};
/**
 * In recordHistory the user's message takes number 1 and each answer event the next one. An answer
 * of 6 events would end at 7, and the fork point, one before it, would be 6.
 */
const FORK_LAST_SEQ = 1 + markdown.length;

/**
 * Spread this first in the fields: later keys win, which is how s_account_removed puts its own
 * source_ref in place of this one.
 */
const SUBSCRIPTION: Partial<Session> = {
  credential_source: 'user_subscription',
  subscription_provider: 'claude',
  source_ref: 'sa_personal',
};

/** Sessions that are paused, run elsewhere, or lack what most of them have. */
export function specialSessions(nowMs: number): SampleSession[] {
  return [
    {
      id: 's_limit',
      title: '整理商品图片',
      hoursAgo: 4,
      fields: {
        ...SUBSCRIPTION,
        project_id: 'p_tea_shop',
        state: 'paused',
        pause_reason: 'quota_exhausted',
        pause_detail: {
          subscription_account_id: 'sa_personal',
          subscription_provider: 'claude',
          window: 'five_hour',
          resets_at: new Date(nowMs + 3 * HOUR_MS).toISOString(),
        },
      },
      // The answer announces that it will go on, which fits a pause that ends by itself: the limit
      // resets three hours after nowMs.
      exchanges: () => [cutOff('给每张商品图片加上说明', 'zh', '前三张的说明已经写好，接着写')],
    },
    {
      id: 's_plan_limit',
      title: 'Sort the trails by season',
      hoursAgo: 73,
      fields: { project_id: 'p_trail_notes', state: 'paused', pause_reason: 'quota_exhausted' },
      // No pause_detail here, unlike the session before, so this one shows a used-up quota with
      // neither an account nor a time of reset.
      exchanges: () => [
        cutOff('Sort the trails by the best season', 'en', 'Spring and summer are done. For'),
      ],
    },
    {
      id: 's_account_removed',
      title: 'Add a map to each trail',
      hoursAgo: 74,
      fields: {
        ...SUBSCRIPTION,
        source_ref: 'sa_removed',
        project_id: 'p_trail_notes',
        state: 'paused',
        pause_reason: 'subscription_account_removed',
        pause_detail: {
          subscription_account_id: 'sa_removed',
          subscription_provider: 'claude',
        },
      },
      // The account id stands both in source_ref and in pause_detail, and the two must name the
      // same account.
      exchanges: () => [cutOff('Draw a map of each trail', 'en', 'The first map shows')],
    },
    {
      id: 's_inactive',
      title: '故障时发短信',
      hoursAgo: 75,
      fields: {
        ...SUBSCRIPTION,
        project_id: 'p_status_page',
        state: 'paused',
        pause_reason: 'subscription_inactive',
      },
      exchanges: () => [cutOff('服务出故障时给我发短信', 'zh', '先看看状态从哪里来')],
    },
    {
      id: 's_disconnected',
      title: 'Rename the photos on my Mac',
      hoursAgo: 76,
      fields: {
        project_id: 'p_trail_notes',
        exec_machine_id: 'm_mac_home',
        tool_exec_site: 'local_device',
        state: 'paused',
        pause_reason: 'helper_offline',
        auto_resume_on_reconnect: false,
      },
      // Written out because cutOff gives no reason for the stop, and here the reason has to match
      // pause_reason. Neither of the queued messages is held by the user.
      exchanges: () => [
        {
          text: 'Rename the photos after their trails',
          language: 'en',
          answer: turn(
            say('Twelve of thirty photos have their new names.'),
            status({ status: 'turn_stopped', reason: 'helper_offline' }),
          ),
        },
      ],
      queue: [
        { text: 'Then make small copies for the web' },
        { text: 'And delete the blurry ones' },
      ],
    },
    {
      id: 's_paused',
      title: '核对本月账单',
      hoursAgo: 77,
      fields: { project_id: 'p_tea_shop', state: 'paused', last_turn_outcome: 'stopped' },
      // Of the two messages that wait, only the second is held, so the queue shows both kinds side
      // by side.
      exchanges: () => [cutOff('核对这个月的账单', 'zh', '已核对到 14 日')],
      queue: [{ text: '差额列成表格' }, { text: '发给会计之前先给我看', isHeld: true }],
    },
    {
      id: 's_capped',
      title: 'Read the photos’ dates',
      hoursAgo: 75,
      fields: {
        project_id: 'p_trail_notes',
        exec_machine_id: 'm_mac_studio',
        tool_exec_site: 'local_device',
        permission_mode: 'auto',
        permission_cap: 'auto',
      },
      // The sync settings have an entry under this session's id; rename both together.
      exchanges: () => [finished('When were the photos taken?', 'en', 'All of them in May.')],
    },
    {
      id: 's_queued',
      title: 'Back up the notes to my Mac',
      hoursAgo: 78,
      fields: {
        project_id: 'p_trail_notes',
        exec_machine_id: 'm_mac_home',
        tool_exec_site: 'local_device',
        state: 'queued',
      },
      // With an empty answer the history holds the user's message and nothing else: no turn has
      // started, as the machine it needs hasn't taken it up.
      exchanges: () => [{ text: 'Copy the notes to my Mac', language: 'en', answer: [] }],
    },
    {
      id: 's_remote',
      title: '在笔记本上调样式',
      hoursAgo: 79,
      fields: {
        project_id: 'p_status_page',
        state: 'remote',
        run_location: 'local',
        control_side: 'local',
        control_device_id: 'dev_notebook',
        fork_supported: false,
      },
      // The exchange itself is an ordinary finished one. What sets this session apart from
      // s_local, which has the same device and side in control, is the state 'remote'.
      exchanges: () => [finished('标题再大一点', 'zh', '标题改成了 2 rem，手机上也不会换行。')],
    },
    {
      id: 's_local',
      title: 'Try another font',
      hoursAgo: 80,
      fields: {
        project_id: 'p_status_page',
        run_location: 'local',
        control_side: 'local',
        control_device_id: 'dev_notebook',
        fork_supported: false,
      },
      exchanges: () => [
        finished('Does a serif font suit the page?', 'en', 'It reads well, but the numbers jump.'),
      ],
    },
    {
      id: 's_assistant',
      title: 'Weekly summary',
      hoursAgo: 81,
      fields: { standalone: true, origin: 'assistant' },
      exchanges: () => [
        finished('Sum up the week', 'en', 'Three projects moved on, and nothing waits for you.'),
      ],
    },
    {
      id: 's_unnamed',
      title: '',
      hoursAgo: 82,
      fields: { standalone: true, title_pending: true },
      // Without exchanges recordHistory returns an empty list, so anything that reads the first or
      // last event of a session has to cope with none.
      exchanges: () => [],
    },
    {
      id: 's_caching_fork',
      title: 'How long may a shop cache? (2)',
      hoursAgo: 25,
      fields: {
        standalone: true,
        parent_session_id: 's_caching',
        // The answer stands before the end of its turn.
        fork_point_seq: FORK_LAST_SEQ - 1,
        fork_last_seq: FORK_LAST_SEQ,
      },
      // The copied exchange comes first and fills the numbers 1 to FORK_LAST_SEQ, so the question
      // asked after the fork gets FORK_LAST_SEQ + 1. Put anything before it and both fork fields
      // point at the wrong events.
      exchanges: () => [
        FORKED,
        finished('And on a phone?', 'en', 'The same, with smaller photos: 200 KB at most.'),
      ],
    },
    {
      id: 's_orphan',
      title: '检查外部链接',
      hoursAgo: 91,
      fields: { project_id: 'p_status_page', spawned: true, parent_session_id: 's_deleted' },
      // The parent id belongs to none of the sample sessions, so this one shows a child whose
      // parent can't be found.
      exchanges: () => [finished('检查所有外部链接', 'zh', '四个链接都能打开。')],
    },
    {
      id: 's_simple_agent',
      title: 'Words for the about page',
      hoursAgo: 92,
      fields: { standalone: true, harness: 'deepseek_dsh', model: 'deepseek-v4-pro' },
      // Harness and model are set here because this session differs from the rest in just these
      // two.
      exchanges: () => [
        finished('Two sentences about a tea shop', 'en', 'We sell tea. We also drink it.'),
      ],
    },
    {
      id: 's_orders_chart',
      title: '每月订单图',
      hoursAgo: 93,
      fields: { project_id: 'p_tea_shop' },
      // The answer is a ready-made event rather than a text, so finished, which wraps its answer
      // in say, doesn't fit.
      exchanges: () => [
        {
          text: '画一张每月订单的图',
          language: 'zh',
          answer: turn(projectPicture, status({ status: 'turn_completed' })),
        },
      ],
    },
  ];
}

function finished(text: string, language: Language, answer: string): Exchange {
  // The status has to come last: recordHistory takes the duration from the clock when it reaches
  // turn_completed, and text after it would not be counted.
  return { text, language, answer: turn(say(answer), status({ status: 'turn_completed' })) };
}

/** A turn that ended in the middle of its answer. */
function cutOff(text: string, language: Language, answer: string): Exchange {
  // The answer should break off or leave work open, as the callers' texts do. recordHistory adds a
  // duration only to completed turns, so these have none.
  return { text, language, answer: turn(say(answer), status({ status: 'turn_stopped' })) };
}
