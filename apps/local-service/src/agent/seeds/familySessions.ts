/*
 * Holds sample chats that are related to others or special in kind: a parent with spawned
 * sessions, one of which has a child of its own, a chat with subagents still at work, and two
 * standalone ones without events. `child` and `helper` build the repeated shapes. The links
 * between sessions are plain ids, so renaming a session means changing the `parent` of its
 * children too.
 */
import { say, status, think, turn, type ScenarioEvent } from '../scenario.ts';
import type { SampleSession } from './sessions.ts';

/** A chat whose agent started others, one that works on by itself, and those that no list shows. */
export const FAMILY_SESSIONS: SampleSession[] = [
  {
    id: 's_spring',
    title: '准备春季新品',
    hoursAgo: 30,
    fields: { project_id: 'p_tea_shop' },
    // A function, so the exchanges are built when seeding asks for them and not while the module
    // loads.
    exchanges: () => [
      {
        text: '准备好春季新品：图片、价格和介绍分开做',
        language: 'zh',
        answer: turn(
          say('三件事各开了一个会话，图片那边等你确认尺寸。'),
          status({ status: 'turn_completed' }),
        ),
      },
    ],
  },
  child('s_spring_photos', 's_spring', '新品图片', {
    fields: { state: 'waiting' },
    answer: [
      think('裁切之前先问尺寸。', 900),
      {
        type: 'approval',
        payload: {
          approval_id: 'crop',
          kind: 'permission',
          tool: 'Bash',
          detail: 'node tools/crop.js --size 1200',
        },
      },
    ],
  }),
  child('s_spring_prices', 's_spring', '新品定价', {
    answer: [say('三款新茶的价格都定好了。'), status({ status: 'turn_completed' })],
  }),
  child('s_spring_texts', 's_spring', '新品介绍', {
    fields: { last_turn_outcome: 'failed' },
    answer: [
      say('先写明前龙井，'),
      status({ status: 'run_interrupted', reason: 'runner_restarted' }),
    ],
  }),
  child('s_spring_sizes', 's_spring_photos', '核对图片尺寸', {
    answer: [say('首页要 1200 像素宽，列表 400。'), status({ status: 'turn_completed' })],
  }),
  {
    id: 's_background',
    title: 'Check every trail for closures',
    hoursAgo: 1,
    fields: { project_id: 'p_trail_notes', background_subagents: 2 },
    // The two `helper` calls match `background_subagents: 2` above. Nothing derives one from the
    // other, so they must be changed together.
    exchanges: () => [
      {
        text: 'Are all trails open this spring?',
        language: 'en',
        answer: turn(
          helper('harz', 'Ask the Harz park office'),
          helper('lake', 'Watch the lake’s water level'),
          say('Two subagents wait for the answers. Carry on; I’ll tell you.'),
          status({ status: 'turn_completed' }),
        ),
      },
    ],
  },
  {
    id: 's_repair',
    title: 'Repair the cloud server',
    hoursAgo: 100,
    fields: { standalone: true, kind: 'system_repair' },
    // With no exchanges there are no events, and seeding then takes the start of the session as
    // its last activity.
    exchanges: () => [],
  },
  {
    id: 's_helper',
    title: 'How do I connect GitHub?',
    hoursAgo: 101,
    fields: { standalone: true, surface: 'assistant', origin: 'assistant' },
    exchanges: () => [],
  },
];

/**
 * What differs between the spawned sessions; without `fields` a child keeps the defaults of
 * `child` and of seeding.
 */
interface Child {
  fields?: SampleSession['fields'];
  answer: ScenarioEvent[];
}

/**
 * Children begin 29 hours ago, an hour after `s_spring`, which began 30 hours ago. `fields` is
 * spread last, so a child can replace its project or parent as well as add a state.
 */
function child(id: string, parent: string, title: string, { fields, answer }: Child) {
  return {
    id,
    title,
    hoursAgo: 29,
    fields: { project_id: 'p_tea_shop', spawned: true, parent_session_id: parent, ...fields },
    // The title serves as the message that started the child. `as const` keeps the language from
    // widening to `string`, which the list's type wouldn't accept.
    exchanges: () => [{ text: title, language: 'zh' as const, answer: turn(...answer) }],
  };
}

/** A subagent that still works after its turn. */
function helper(tool_call_id: string, description: string): ScenarioEvent {
  // Only the start is reported, with the subagent as running. No later event finishes it, so it is
  // still at work when the turn completes.
  return {
    type: 'tool',
    payload: {
      tool_call_id,
      tool: 'Task',
      phase: 'started',
      subagent: { background: true, state: 'running', description },
    },
  };
}
