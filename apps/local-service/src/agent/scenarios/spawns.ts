/*
 * Starts two child sessions from one turn and posts notes into the parent as the children change.
 * `spawn` makes the tool call and attaches the script that the child plays; `note` makes the
 * message that reports on it. Both draw on the same `Task`, so the title and reply in a note agree
 * with what the child was given and said.
 */
import { CHILD_ID, say, think, turn, type ScenarioEvent, type TextPair } from '../scenario.ts';

/**
 * The prompt is used twice, as the child's task and as the text of its thinking. The reply ends
 * the child's turn and is quoted in the notes, where it must stay on one line: the test's pattern
 * allows a line break only before the session id.
 */
interface Task {
  title: TextPair;
  prompt: TextPair;
  reply: TextPair;
}

const prices: Task = {
  title: { zh: '核对价格表', en: 'Compare the price lists' },
  prompt: {
    zh: '核对网站和收银系统里的价格，列出不一致的商品。',
    en: 'Compare the prices on the site with those in the till and list the differences.',
  },
  reply: {
    zh: '一共 86 件商品，4 件价格不一致，都是上周调价后网站没更新。',
    en: '4 of 86 products differ. The site missed last week’s price change.',
  },
};
const photos: Task = {
  title: { zh: '压缩商品图片', en: 'Shrink the product photos' },
  prompt: {
    zh: '把商品图片压缩到 200 KB 以内，尺寸不变。',
    en: 'Bring every product photo below 200 KB without changing its dimensions.',
  },
  reply: {
    zh: '处理了 132 张图片，总大小从 96 MB 降到 21 MB。',
    en: '132 photos went from 96 MB to 21 MB in total.',
  },
};

/** The service's words, which stay Chinese in every language. */
const STATUS_WORDS = [
  '在等你处理（需要用户在子会话里答复）',
  '状态有变化',
  '本轮已停止',
  '本轮已中断',
  '本轮运行失败',
];

/** Two sessions of their own, and the notes that the service posts when they change. */
export const spawns = [
  ...turn(
    think(
      {
        zh: '两件事互不相关，分别开一个会话更快。',
        en: 'These two have nothing to do with each other. Separate chats will be quicker.',
      },
      900,
    ),
    spawn('prices', prices),
    note('本轮已完成', prices, 1),
    spawn('photos', photos),
    STATUS_WORDS.map((word, index) => note(word, photos, index + 1)),
    note('本轮已完成', photos, STATUS_WORDS.length + 1),
    say({
      zh: '两个子会话都完成了：4 件商品的价格要更新，图片小了将近八成。',
      en: 'Both chats are done: 4 prices need an update, and the photos are almost 80% smaller.',
    }),
  ),
];

/**
 * The started and finished events share the call's id. Only the finished one has `spawns`, so the
 * child begins once the call has its result, the same event that gives the parent the child's
 * `session_id`.
 */
function spawn(tool_call_id: string, { title, prompt, reply }: Task): ScenarioEvent[] {
  const tool = 'session_spawn';
  return [
    { type: 'tool', payload: { tool_call_id, tool, phase: 'started', input: { title, prompt } } },
    {
      type: 'tool',
      payload: { tool_call_id, tool, phase: 'finished', output: { session_id: CHILD_ID, title } },
      spawns: { title, prompt, scenario: turn(think(prompt, 1_000), say(reply)) },
    },
  ];
}

/**
 * `count` numbers the notes of one child and keeps their ids apart. For the photos the five status
 * words take 1 to 5 and the final note takes 6; the prices have a single note with 1.
 */
function note(status: string, { title, reply }: Task, count: number): ScenarioEvent {
  // Only the title and the reply follow the language. The frame and the status word are the same
  // Chinese text in both, and the test matches them literally, full-width brackets and colon
  // included.
  const text = (language: 'zh' | 'en') =>
    `〔子会话「${title[language]}」${status}〕最后回复：${reply[language]}\n（session_id: ${CHILD_ID}）`;
  return {
    type: 'message',
    payload: {
      role: 'user',
      text: { zh: text('zh'), en: text('en') },
      clientMsgId: `spawn-note:${CHILD_ID}:${count}`,
    },
    afterMs: 2_500,
  };
}
