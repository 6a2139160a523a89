/*
 * Holds the wording of the app update flow as Chinese and English pairs, in two tables that
 * updateWords.ts reads by key. Braces mark places that `t` fills from the values its caller
 * passes, so a placeholder has to keep the name used there: `updateItemState` passes `cur` and
 * `next`, `waitingTasksText` passes `first`, `n`, `others` and `tasks`. The first table is plain,
 * while the second goes through `withBrand`, as its sentences name the product. `satisfies` checks
 * the shape of the entries yet keeps the literal keys, which lets `keyof typeof words` in
 * updateWords.ts reject a misspelt key.
 */
import type { TextPair } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

/** The words that settings, account menu and rail share. */
export const updateTexts = {
  check: { zh: '检查更新', en: 'Check for updates' },
  checking: { zh: '正在检查…', en: 'Checking…' },
  checkingTip: { zh: '正在检查更新', en: 'Checking for updates' },
  current: { zh: '当前版本 v{cur}', en: 'Current version v{cur}' },
  available: { zh: '有新版本可用', en: 'Update available' },
  availableTip: {
    zh: '当前 v{cur}，点击下载并安装 v{next}',
    en: 'Current v{cur}. Click to download and install v{next}',
  },
  downloading: { zh: '正在下载更新', en: 'Downloading update' },
  downloadingTip: { zh: '正在下载 v{next}', en: 'Downloading v{next}' },
  ready: { zh: '重启以完成更新', en: 'Restart to update' },
  readyTip: { zh: '重启后使用新版本', en: 'Use the new version after restarting' },
  restarting: { zh: '正在重启…', en: 'Restarting…' },
  restartingTip: { zh: '正在完成更新', en: 'Finishing the update' },
  waiting: { zh: '任务结束后重启', en: 'Restart after tasks' },
  waitingTip: { zh: '等待本机任务结束后自动重启', en: 'Waiting for local tasks to finish' },
  downloadFailed: { zh: '下载失败，点按重试', en: 'Download failed · retry' },
  downloadFailedTip: { zh: '检查网络后重试', en: 'Check your network and try again' },
  checkFailed: { zh: '重试检查更新', en: 'Retry update check' },
  checkFailedTip: {
    zh: '无法检查更新，请检查网络后重试',
    en: 'Could not check for updates. Check your network and try again',
  },
} satisfies Record<string, TextPair>;

/**
 * Wording for the settings row, the restart prompt and the notices. `updateStatusText` passes only
 * `version` for `upToDate` and `currentVersion`, so `{product}` has to be filled by way of
 * `withBrand`. The two languages may use different placeholders of one entry: for two tasks,
 * `waitingForMany` takes `n` = 2 in Chinese, but `others` = 1 and `tasks` = "task" in English, so
 * its caller passes the values for both. The tests compare several of the English sentences letter
 * by letter, and a change of wording here has to be made there too.
 */
export const updateSectionTexts = withBrand({
  updates: { zh: '更新', en: 'Updates' },
  autoCheck: { zh: '自动检查更新', en: 'Automatically check for updates' },
  autoCheckSub: {
    zh: '每隔几分钟检查一次 {product} 的新版本',
    en: 'Look for new versions of {product} every few minutes',
  },
  autoDownload: { zh: '自动下载更新', en: 'Automatically download updates' },
  autoDownloadSub: {
    zh: '在后台下载，下次重启 {product} 时安装',
    en: 'Download in the background and install the next time {product} relaunches',
  },
  saveFailed: { zh: '保存失败：{error}', en: 'Couldn’t save: {error}' },
  upToDate: { zh: '已是最新版本 · {product} {version}', en: 'Up to date · {product} {version}' },
  currentVersion: {
    zh: '当前版本 · {product} {version}',
    en: 'Current version · {product} {version}',
  },
  downloadAndInstall: { zh: '下载并安装', en: 'Download and install' },
  required: {
    zh: '当前 v{cur} 版本过低，需要更新到 v{next} 才能继续使用',
    en: 'Current v{cur} is out of date. Update to v{next} to keep using the app',
  },
  cancelRestart: { zh: '取消重启', en: 'Cancel restart' },
  restartFailed: {
    zh: '重启失败，请重试或手动退出后重新打开',
    en: 'Restart failed. Try again or quit and reopen the app',
  },
  prepareFailed: { zh: '更新安装准备失败', en: 'Couldn’t prepare the update' },
  prepareFailedByHand: {
    zh: '可以重试，或下载安装包手动安装',
    en: 'Try again, or download the installer and install it manually',
  },
  downloadManually: { zh: '手动下载', en: 'Download manually' },

  promptTitle: { zh: '{product} {version} 已下载', en: '{product} {version} is ready' },
  promptText: {
    zh: '重启以完成安装。云端任务不受影响，重启后接着显示。',
    en: 'Restart to finish installing. Cloud tasks continue running.',
  },
  promptBusy: {
    zh: '本机任务仍在运行，可在任务结束后自动重启完成更新。',
    en: 'Local tasks are still running. Restart automatically after they finish.',
  },
  later: { zh: '稍后', en: 'Later' },
  restartNow: { zh: '立即重启', en: 'Restart now' },

  noticeUpdated: { zh: '已更新到 {version}', en: 'Updated to {version}' },
  noticeDownloaded: {
    zh: 'v{version} 已下载，重启以完成更新',
    en: 'v{version} downloaded. Restart to finish updating',
  },
  noticeRestarting: { zh: '正在重启 {product}…', en: 'Restarting {product}…' },
  noticeWaiting: {
    zh: '本机任务结束后将自动重启',
    en: 'Will restart automatically after local tasks finish',
  },
  noticePrepareFailed: {
    zh: '更新安装准备失败，请重试或手动下载',
    en: 'Couldn’t prepare the update. Try again or download it manually',
  },
  noticeUpToDate: { zh: '已是最新版本 · v{version}', en: 'Up to date · v{version}' },
  noticeFound: { zh: '发现新版本 v{version}', en: 'Found new version v{version}' },
  noticeFoundAuto: {
    zh: '发现新版本 v{version}，正在后台下载',
    en: 'Found v{version} — downloading in the background',
  },
  noticeDownloadFailed: {
    zh: '下载失败，请检查网络后重试',
    en: 'Download failed. Check your network and try again',
  },

  waitingForMany: {
    zh: '等待「{first}」等 {n} 个本机任务结束后自动重启',
    en: 'Waiting for “{first}” and {others} other local {tasks} to finish',
  },
  waitingForOne: {
    zh: '等待「{first}」结束后自动重启',
    en: 'Waiting for “{first}” to finish',
  },
  waitingForCount: {
    zh: '等待 {n} 个本机任务结束后自动重启',
    en: 'Waiting for {n} local tasks to finish',
  },
} satisfies Record<string, TextPair>);
