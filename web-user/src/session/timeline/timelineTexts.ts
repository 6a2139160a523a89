/*
 * Holds the wording of the transcript in Chinese and English, one entry to a key, as plain data
 * that the row components read. An entry is handed to the translate function together with its
 * values: SpawnCard passes `n` with `spawned`, and 6 calls give "Spawned 6 sub-sessions". One set
 * of values serves both languages, so a placeholder in braces must have the same name in `zh`, in
 * `en` and at the caller. Where a pattern isn't enough, a language can have a function of the
 * values instead, as English dates do. The closing `satisfies` checks the shape of the entries but
 * keeps their exact keys, so a misspelt key fails to compile.
 */
import type { TextTemplate } from '@qd/core/text.ts';

/**
 * Month names for the two English date texts, indexed from 0 while the months passed in count from
 * 1, so both texts subtract 1. The order is what gives a name its month: a name moved or left out
 * would shift the dates after it. Chinese dates need no such list, as they print the month's
 * number.
 */
const MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');

/** What the rows of a transcript say: the agent's work, its results, and notes around them. */
export const timelineTexts = {
  /** Names the transcript by ear. */
  chat: { zh: '对话', en: 'Chat' },

  // What the agent does at this moment, and its thinking
  thinking: { zh: '思考中', en: 'Thinking' },
  planning: { zh: '正在规划下一步', en: 'Planning next step' },
  thought: { zh: '已思考', en: 'Thought' },
  thoughtFor: { zh: '已思考 {d}', en: 'Thought for {d}' },
  durSec: { zh: '{s} 秒', en: '{s}s' },

  // The result of a turn
  sources: { zh: '来源', en: 'Source' },
  sourcesCount: {
    zh: '{n} 个来源',
    en: '{n} sources',
  },
  projectRoot: { zh: '项目根目录', en: 'Project root' },
  openPath: { zh: '打开 {path}', en: 'Open {path}' },
  previewDiff: { zh: '预览改动 {path}', en: 'Preview changes {path}' },
  filesChanged: {
    zh: '已更改 {n} 个文件',
    en: '{n} files changed',
  },
  moreLines: {
    zh: '…（还有 {n} 行）',
    en: '… ({n} more lines)',
  },
  turnResult: { zh: '本轮结果', en: 'Turn result' },
  filesModified: {
    zh: '{n} 个文件已修改',
    en: '{n} files changed',
  },
  branch: { zh: '分支 {name}', en: 'Branch {name}' },
  sessionFilesOnly: {
    zh: '只统计本会话写入的文件',
    en: 'Only files written in this session are counted',
  },
  viewDiff: { zh: '查看差异', en: 'View diff' },
  forkHere: { zh: '从这里分叉', en: 'Fork from here' },

  // Output of tools
  terminal: { zh: '终端', en: 'Terminal' },
  matches: { zh: '匹配结果', en: 'Matches' },

  // The agent's plan
  plan: { zh: '执行计划', en: 'Plan' },
  planDone: { zh: '已完成', en: 'Done' },
  planPending: { zh: '等待', en: 'Pending' },
  planRunning: { zh: '进行中', en: 'Running' },
  planFailed: { zh: '未通过', en: 'Failed' },
  planSkipped: { zh: '已跳过', en: 'Skipped' },

  // Sub-sessions
  kidDeleted: { zh: '子会话已删除', en: 'Sub-session deleted' },
  spawned: {
    zh: '派出 {n} 个子会话',
    en: 'Spawned {n} sub-sessions',
  },
  spawnSub: {
    zh: '并行运行，完成后把结论回传到这里',
    en: 'They run in parallel and report back here',
  },
  kidAria: { zh: '{title}：{status}', en: '{title}: {status}' },

  // What a tool does. Searching, viewing and editing have common words for their finished form.
  verbRead: { zh: '读取', en: 'Read' },
  verbReading: { zh: '正在读取', en: 'Reading' },
  verbSearching: { zh: '正在搜索', en: 'Searching' },
  verbViewing: { zh: '正在查看', en: 'Viewing' },
  verbEditing: { zh: '正在编辑', en: 'Editing' },
  verbRun: { zh: '运行', en: 'Run' },
  verbRunning: { zh: '正在运行', en: 'Running' },
  verbCheck: { zh: '验收', en: 'Check' },
  verbChecking: { zh: '正在验收', en: 'Checking' },
  verbShot: { zh: '截图', en: 'Screenshot' },
  verbShooting: { zh: '正在截图', en: 'Taking screenshot' },
  verbWeb: { zh: '访问', en: 'Access' },
  verbWebbing: { zh: '正在访问', en: 'Accessing' },
  verbCall: { zh: '调用', en: 'Call' },
  verbCalling: { zh: '正在调用', en: 'Calling' },
  command: { zh: '命令', en: 'Command' },
  checkFailed: { zh: '未通过', en: 'Failed' },
  metaLines: {
    zh: '{n} 行',
    en: '{n} lines',
  },
  metaHits: {
    zh: '{n} 处',
    en: '{n} matches',
  },
  failCount: { zh: '{n} 项未通过', en: '{n} failed' },

  // What a group of tool calls did
  sumRead: {
    zh: '读取了 {n} 个文件',
    en: 'Read {n} files',
  },
  sumSearch: { zh: '搜索了代码', en: 'Searched code' },
  sumImage: {
    zh: '查看了 {n} 张图片',
    en: 'Viewed {n} images',
  },
  sumEdit: {
    zh: '修改了 {n} 个文件',
    en: 'Edited {n} files',
  },
  sumRun: {
    zh: '运行了 {n} 条命令',
    en: 'Ran {n} commands',
  },
  sumTest: {
    zh: '验收了 {n} 次',
    en: 'Ran {n} checks',
  },
  sumShot: {
    zh: '截了 {n} 张图',
    en: 'Took {n} screenshots',
  },
  sumWeb: {
    zh: '访问了 {n} 个网页',
    en: 'Visited {n} pages',
  },
  sumOther: {
    zh: '调用了 {n} 个工具',
    en: 'Used {n} tools',
  },
  sumDelegated: {
    zh: '委派了 {n} 个子任务',
    en: 'Delegated {n} subtasks',
  },
  sumSep: { zh: '，', en: ', ' },

  // Notes and errors
  autoResumePause: {
    zh: '执行设备已断开，这一轮已暂停；重新连接后会自动继续',
    en: 'The device running this task disconnected. This turn is paused and continues automatically when it reconnects.',
  },
  needFolderPause: {
    zh: '这台电脑上还没关联这个项目的文件夹，这一轮已暂停；关联后会自动继续',
    en: 'This project’s folder isn’t linked on this computer yet, so this turn is paused. It’ll continue once you link it.',
  },
  resend: { zh: '重发', en: 'Resend' },
  forkedFrom: {
    zh: '从「{title}」的这条回复分叉，之后的对话在这里继续',
    en: 'Forked from “{title}” at this reply; continue here',
  },
  forkedFromUnknown: {
    zh: '从原对话的这条回复分叉，之后的对话在这里继续',
    en: 'Forked from the original chat at this reply; continue here',
  },
  wakeEnv: { zh: '唤醒环境 {name}', en: 'Wake environment {name}' },
  stepFailed: { zh: '这一步未完成', en: 'This step couldn’t finish' },
  recovered: { zh: '已恢复', en: 'Recovered' },
  recoveredHint: { zh: '已重新连接，可以继续。', en: 'Reconnected. You can continue.' },
  retrying: { zh: '正在重试…', en: 'Retrying…' },
  resume: { zh: '继续', en: 'Continue' },
  resuming: { zh: '正在继续…', en: 'Continuing…' },
  upstream: { zh: '上游', en: 'upstream' },

  // Dates of messages
  monthDay: { zh: '{m}月{d}日', en: ({ m, d }) => `${MONTHS[Number(m) - 1]} ${d}` },
  yearMonthDay: {
    zh: '{y}年{m}月{d}日',
    // `Number` turns the month into a number whether it comes as text or as a number, and the
    // subtraction finds its place in the list. With y 2024, m 3 and d 5 this reads `MONTHS[2]` and
    // gives "Mar 5, 2024", where the Chinese pattern gives "2024年3月5日". The month must be from 1
    // to 12: 0 or 13 finds no name, and the text would then say "undefined". Day and year are put
    // in as they come, without padding.
    en: ({ y, m, d }) => `${MONTHS[Number(m) - 1]} ${d}, ${y}`,
  },

  // Images of the agent
  mediaFailed: { zh: '图片暂时无法加载', en: 'Image unavailable' },
  mediaAlt: { zh: '图片', en: 'Image' },
} satisfies Record<string, TextTemplate>;
