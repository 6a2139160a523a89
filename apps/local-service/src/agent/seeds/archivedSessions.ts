/*
 * Makes archived chats out of a table of short titles. Each part of a row becomes one session with
 * a single exchange, in which the title is also the user's message and the answer follows the
 * row's language.
 */
import type { Language } from '../../operation.ts';
import { say, status, turn } from '../scenario.ts';
import type { SampleSession } from './sessions.ts';

/**
 * Order matters, since the place among all parts sets id and age. The first is `s_archived_1`, 12
 * days old; "gift cards", at index 7, is `s_archived_8`, 12 + 7 * 3 = 33 days old. A part put in
 * between shifts those behind it.
 */
const TASKS: readonly [project_id: string, language: Language, parts: string[]][] = [
  ['p_tea_shop', 'zh', ['首页横幅', '购物车', '优惠券', '库存提醒', '退货说明', '发票', '运费']],
  ['p_tea_shop', 'en', ['gift cards', 'the size guide', 'the newsletter form', 'old redirects']],
  ['p_trail_notes', 'en', ['the map legend', 'GPX files', 'photo sizes', 'the winter trails']],
  ['p_trail_notes', 'zh', ['路线难度', '天气提示', '打印样式', '水源标记']],
  ['p_status_page', 'en', ['the incident list', 'time zones', 'the RSS feed', 'email alerts']],
  ['p_status_page', 'zh', ['历史记录', '图标颜色', '维护公告', '响应时间', '订阅按钮']],
  // Its project is deleted.
  ['p_blog', 'en', ['the blog archive']],
];

/** Chats that are done with, one for every three days. */
export const ARCHIVED_SESSIONS: SampleSession[] = TASKS.flatMap(([project_id, language, parts]) =>
  parts.map((part) => ({
    project_id,
    language,
    title: language === 'zh' ? `整理${part}` : `Tidy up ${part}`,
  })),
).map(({ project_id, language, title }, index) => ({
  id: `s_archived_${index + 1}`,
  title,
  hoursAgo: (12 + index * 3) * 24,
  fields: { project_id, state: 'archived' },
  exchanges: () => [
    {
      text: title,
      language,
      answer: turn(
        say(language === 'zh' ? '整理好了，测试都通过。' : 'Done, and all tests pass.'),
        status({ status: 'turn_completed' }),
      ),
    },
  ],
}));
