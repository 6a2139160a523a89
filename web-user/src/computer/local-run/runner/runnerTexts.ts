/*
 * Holds the words of the runner settings in Chinese and English. A name in braces is a gap that
 * the caller fills by that name, so it has to be the same in both languages and at the place of
 * use: `needs`, for example, takes `now` and `v`.
 */
import type { TextPair, TextTemplate } from '@qd/core/text.ts';

/**
 * `satisfies` checks that each entry is a pair but keeps the exact keys, so a misspelt key fails
 * to compile where it is used.
 */
export const runnerTexts = {
  defaultLocation: { zh: '默认运行位置', en: 'Default run location' },
  auto: { zh: '自动（本机优先）', en: 'Auto (this computer first)' },
  alwaysCloud: { zh: '始终云主机', en: 'Always cloud server' },
  nowCloud: {
    zh: '新任务默认在云主机上运行',
    en: 'New tasks run on the cloud server by default',
  },
  nowAuto: {
    zh: '新任务优先在这台电脑上运行',
    en: 'New tasks run on this computer when they can',
  },
  notSaved: { zh: '没有保存：{err}', en: 'Not saved: {err}' },

  // Agents on this computer
  thisComputer: { zh: '这台电脑', en: 'This computer' },
  rescan: { zh: '重新检测', en: 'Rescan' },
  scanFailed: { zh: '检测失败，请稍后重试', en: 'Scan failed. Try again later' },
  cantCheck: {
    zh: '检测不到这台电脑上的 Harness',
    en: 'Couldn’t check for harnesses on this computer',
  },
  whyNot: { zh: '{why}，可以稍后点「重新检测」', en: '{why}. Click Rescan later' },
  installed: { zh: '已安装', en: 'Installed' },
  notInstalled: { zh: '未安装', en: 'Not installed' },
  cloudOnly: { zh: '只能在云主机上运行', en: 'Runs on cloud server only' },
  needs: { zh: '{now} · 需要 {v} 以上', en: '{now} · Needs {v} or later' },
  needsUpdate: { zh: '{now} · 需要升级', en: '{now} · Needs update' },
  update: { zh: '升级', en: 'Update' },

  // The cloud server
  cloudServer: { zh: '云主机', en: 'Cloud server' },
  loadingServer: { zh: '正在读取云主机…', en: 'Loading cloud server…' },
  noServerInfo: { zh: '读不到云主机信息', en: 'Couldn’t load cloud server info' },
  openLater: { zh: '可以稍后再打开这一页', en: 'Try opening this page again later' },
  noServer: { zh: '未开通', en: 'None yet' },
  upgrade: { zh: '升级套餐', en: 'Upgrade' },
  standard: { zh: 'Linux · 标准', en: 'Linux · Standard' },
} satisfies Record<string, TextPair>;

export const foundText: TextTemplate = {
  zh: '检测到 {n} 个 Harness',
  // English needs the number itself to choose the word: 1 gives "Found 1 harness", 0 gives "Found
  // 0 harnesses". The comparison is strict, so `n` has to be passed as a number, not as a string.
  en: ({ n }) => `Found ${n} ${n === 1 ? 'harness' : 'harnesses'}`,
};
