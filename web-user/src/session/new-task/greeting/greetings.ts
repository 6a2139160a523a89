import type { Language, TextPair } from '@qd/core/text.ts';

/** What the user is greeted with, by what it is about. */
export const GREETINGS = {
  'general.01': { zh: '今天想做点什么？', en: 'What’s on your mind?' },
  'general.02': { zh: '从一个想法开始。', en: 'Start with an idea.' },
  'general.03': { zh: '下一步，想实现什么？', en: 'What would you like to build?' },
  'general.04': { zh: '有什么想一起解决的？', en: 'What can we solve together?' },
  'general.05': { zh: '今天，从哪里开始？', en: 'Where shall we start today?' },
  'general.06': { zh: '把想法带过来吧。', en: 'Bring your idea.' },
  'first.01': { zh: '先从一个小任务开始。', en: 'Start with a small task.' },
  'first.02': { zh: '第一个想法是什么？', en: 'What’s your first idea?' },
  'first.03': { zh: '想一起做点什么？', en: 'What shall we build?' },
  'first.04': { zh: '有个想法，就可以开始。', en: 'An idea is enough to start.' },
  'morning.01': { zh: '早上好，从哪里开始？', en: 'Good morning. What’s first?' },
  'morning.02': { zh: '早上好，今天推进什么？', en: 'Good morning. What’s next?' },
  'morning.03': { zh: '新的一天，先做哪一件？', en: 'A new day. Where to start?' },
  'afternoon.01': { zh: '下午好，想做点什么？', en: 'Good afternoon. Any ideas?' },
  'afternoon.02': { zh: '下午好，从一个想法开始。', en: 'Good afternoon. Let’s begin.' },
  'afternoon.03': { zh: '今天还有什么想试试？', en: 'What else would you like to try?' },
  'evening.01': { zh: '晚上好，想做点什么？', en: 'Good evening. What’s next?' },
  'evening.02': { zh: '晚上好，按你的节奏来。', en: 'Good evening. At your pace.' },
  'evening.03': { zh: '今晚，从哪里开始？', en: 'Where shall we start tonight?' },
  'return.01': { zh: '欢迎回来，从哪继续？', en: 'Welcome back. What’s next?' },
  'return.02': { zh: '回来了，想先做什么？', en: 'Welcome back. What’s first?' },
  'return.03': { zh: '继续，还是试个新想法？', en: 'Continue, or try a new idea?' },
  'away.01': { zh: '好久不见，从哪开始？', en: 'It’s been a while. Any ideas?' },
  'away.02': { zh: '欢迎回来，有新想法吗？', en: 'Welcome back. Any new ideas?' },
  'away.03': { zh: '欢迎回来，慢慢来。', en: 'Welcome back. Take your time.' },
  'project.01': { zh: '这个项目，下一步做什么？', en: 'What’s next for this project?' },
  'project.02': { zh: '想为这个项目做点什么？', en: 'What shall we build here?' },
  'project.03': { zh: '今天想完善哪一处？', en: 'What could we improve?' },
  'resume.01': { zh: '继续推进这个项目？', en: 'Ready to pick this up?' },
  'resume.02': { zh: '接下来，从哪继续？', en: 'Where shall we pick up?' },
  'resume.03': { zh: '接着完善它吧。', en: 'Let’s keep building.' },
  'ready.01': { zh: '项目有新结果，看看吗？', en: 'New results. Take a look?' },
  'ready.02': { zh: '先看看项目的新结果？', en: 'Ready to review the results?' },
  'pending.01': { zh: '项目有任务等你处理。', en: 'A task needs your attention.' },
  'pending.02': { zh: '先处理项目的待办？', en: 'Start with the pending task?' },
} as const satisfies Record<string, TextPair>;

export type GreetingId = keyof typeof GREETINGS;

export type GreetingCategory = GreetingId extends `${infer Category}.${string}` ? Category : never;

/** Where there is no room for the full one. Others use the general one. */
const SHORT_GREETINGS: Partial<Record<GreetingCategory, TextPair>> & { general: TextPair } = {
  project: { zh: '这个项目，下一步做什么？', en: 'What’s next for this project?' },
  resume: { zh: '继续推进这个项目？', en: 'Ready to pick this up?' },
  pending: { zh: '当前项目有任务等你处理。', en: 'A task needs your attention.' },
  ready: { zh: '当前项目有新结果，看看吗？', en: 'New results. Take a look?' },
  return: { zh: '欢迎回来，从哪继续？', en: 'Welcome back. What’s next?' },
  away: { zh: '好久不见，从哪开始？', en: 'Welcome back. What’s next?' },
  general: { zh: '今天想做点什么？', en: 'What’s next?' },
};

export function greetingCategory(id: GreetingId): GreetingCategory {
  return id.slice(0, id.indexOf('.')) as GreetingCategory;
}

/** The greeting in a language, or the short one of its kind. */
export function greetingText(id: GreetingId, language: Language, isShort = false): string {
  if (!isShort) return GREETINGS[id][language];
  return (SHORT_GREETINGS[greetingCategory(id)] ?? SHORT_GREETINGS.general)[language];
}
