/*
 * Holds the wording of the first steps in Chinese and English, as data grouped by the step that
 * shows it. A caller hands an entry to `t` together with the values for its placeholders, as the
 * import hook does with `t(texts.imported, { n })`. A language's side is either a string with
 * names in braces or, where the wording turns on a number, a function of the same values. The
 * names in braces are therefore shared with the callers: renaming one means changing both
 * languages and the calls that fill it.
 */
import type { TextTemplate } from '@qd/core/text.ts';
import { pluralWord } from '#kit/text/brand.ts';

/**
 * `satisfies` checks the entries against `TextTemplate` but keeps their exact keys, so a
 * misspelled entry name fails to compile, where a plain `Record<string, TextTemplate>` annotation
 * would accept it. Both languages of an entry use the same placeholders, because one call has to
 * fill whichever is shown: `sessionsPart` with k 2 and n 5 reads “2/5 sessions” in English.
 */
export const onboardingTexts = {
  lang: { zh: '语言', en: 'Language' },
  // Models
  modelTitle: { zh: '选择模型来源', en: 'Choose your models' },
  modelSub: {
    zh: 'Agent 用哪里的模型，之后可在设置里更改。',
    en: 'Where your agents get models. Change it anytime in Settings.',
  },
  modelGroup: { zh: '模型来源', en: 'Model source' },
  sub: { zh: '自带订阅', en: 'Your subscription' },
  siliconflow: { zh: '硅基流动', en: 'SiliconFlow' },
  noProviders: {
    zh: '暂时不能添加订阅账号，可以先跳过，之后在设置里添加',
    en: 'Subscriptions can’t be added right now. Skip for now and add one later in Settings.',
  },
  // Import
  importTitle: { zh: '导入本机的项目', en: 'Bring in your projects' },
  importSub: {
    zh: '选择要导入的项目和会话。',
    en: 'Pick the projects and sessions to bring in.',
  },
  resumeSub: {
    zh: '上次没有导入完，还剩 {n} 个会话。',
    en: 'The last import did not finish. {n} sessions left.',
  },
  selectAll: { zh: '全选', en: 'Select all' },
  picked: { zh: '已选 {np} 个项目 · {ns} 个会话', en: '{np} projects · {ns} sessions' },
  none: { zh: '未选择', en: 'Nothing selected' },
  sessions: { zh: '{n} 个会话', en: '{n} sessions' },
  sessionsPart: { zh: '{k}/{n} 个会话', en: '{k}/{n} sessions' },
  more: { zh: '再显示 {k} 个 · 共 {n} 个', en: 'Show {k} more · {n} total' },
  today: { zh: '今天', en: 'Today' },
  daysAgo: { zh: '{d} 天前', en: '{d}d ago' },
  importBare: { zh: '导入', en: 'Import' },
  importN: { zh: '导入 {n} 个项目', en: 'Import {n} projects' },
  resumeN: { zh: '继续导入 {n} 个会话', en: 'Continue importing {n} sessions' },
  importingN: { zh: '正在导入… {done}/{total}', en: 'Importing… {done}/{total}' },
  confirmTitle: {
    zh: '导入 {np} 个项目、{ns} 个会话？',
    en: 'Import {np} projects and {ns} sessions?',
  },
  confirmDesc: {
    zh: '会话逐个打码后上传。文件夹已是这台电脑上项目的，会话归到该项目下；其余作为独立对话放在「最近」。导入中可以随时跳过，已导入的会保留。',
    en: 'Sessions are redacted and uploaded one by one. If a folder is already a project on this computer, its sessions go into that project; the rest come in as standalone chats in Recents. You can skip anytime; imported ones stay.',
  },
  confirmLimit: {
    zh: '每天最多导入 {n} 个会话，超出的这次不会导入。',
    en: 'Up to {n} sessions can be imported per day; the rest will not be imported this time.',
  },
  confirmGo: { zh: '开始导入', en: 'Start import' },
  imported: { zh: '已导入 {n} 个项目', en: 'Imported {n} projects' },
  importFailed: {
    zh: '{n} 个会话没有导入：{text}',
    // The English is a function because its verb follows the count, while the Chinese has one form
    // for all. With n 1 it begins “1 session was not imported”, with n 3 “3 sessions were not
    // imported”. `text` has no default and would print as “undefined” if it were missing, so
    // `useImportRun` passes an empty string in that case.
    en: ({ n = 0, text }) =>
      `${n} ${pluralWord(n, 'session was', 'sessions were')} not imported: ${text}`,
  },
  importError: {
    zh: '导入出错了，可以重试或跳过',
    en: 'Something went wrong while importing. Try again or skip',
  },
  // Welcome
  welTitle: { zh: '让 Agent 在云端替你干活', en: 'Let your agents work in the cloud' },
  welSub1: {
    zh: '升级到 Plus，获得专属云主机和顶尖模型。',
    en: 'Upgrade to Plus for your own cloud server and top models.',
  },
  welSub2: { zh: '合上电脑，任务照样跑完。', en: 'Close your laptop — tasks keep running.' },
  ptServer: { zh: '专属 Linux 云主机', en: 'Your own Linux cloud server' },
  ptAway: { zh: '合上电脑也不中断', en: 'Keeps going when you close your laptop' },
  ptAwaySub: {
    zh: '任务在云端持续运行，完成后通知你',
    en: 'Tasks run in the cloud and you’re notified when done',
  },
  ptModels: { zh: '顶尖模型，全部可用', en: 'Leading models, all included' },
  ptModelsSub: {
    zh: 'OpenAI、Anthropic、DeepSeek 等，持续更新',
    en: 'OpenAI, Anthropic, DeepSeek and more, always up to date',
  },
  plus: { zh: '升级到 Plus', en: 'Upgrade to Plus' },
  explore: { zh: '先体验一下', en: 'Explore first' },
  welNote: {
    zh: '先体验可以浏览全部功能，要跑任务时再升级。',
    en: 'Look around first — upgrade when you’re ready to run a task.',
  },
  // The picture beside the welcome
  artServer: { zh: '你的云主机', en: 'Your cloud server' },
  artRegion: { zh: '硅谷', en: 'Silicon Valley' },
  artTask: { zh: '给设置页加上深色模式', en: 'Add dark mode to Settings' },
  artRead: { zh: '读取代码', en: 'Read the codebase' },
  artEdit: { zh: '修改了 12 个文件', en: 'Edited 12 files' },
  artTest: { zh: '正在运行测试', en: 'Running tests' },
  artPr: { zh: '创建 PR', en: 'Open a pull request' },
  artOff: { zh: '电脑已合上 · 仍在运行', en: 'Laptop closed · still running' },
  artModels: { zh: '顶尖模型', en: 'Top models' },
} satisfies Record<string, TextTemplate>;
