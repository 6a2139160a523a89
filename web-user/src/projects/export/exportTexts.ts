/*
 * Holds the Chinese and English wording of the export section, its dialog and its error banner.
 * The dialog looks up its heading by the stage's name, while the notes, actions and failures are
 * picked by the components one by one. The failure text with {error} in it is filled in by the
 * banner.
 */
import type { TextPair } from '@qd/core/text.ts';

/**
 * The keys idle, packing, ready, expired and error must match the names in ExportStage, because
 * the dialog reads `texts[stage]`. The 24 hours and 15 minutes in the notes are plain words: the
 * stage is worked out from the expiry times in the record, so changing one doesn't change the
 * other. The English `plusExpired` begins with a blank because the banner puts it right after
 * `notRunning`.
 */
export const projectExportTexts = {
  title: { zh: '导出项目', en: 'Export project' },
  download: { zh: '下载项目压缩包', en: 'Download project archive' },
  downloadSub: {
    zh: '包含项目文件，排除密钥与缓存',
    en: 'Includes project files; excludes secrets and caches',
  },
  localSub: {
    zh: '这是仅本机的项目，文件在你的电脑上，暂不支持在这里导出。可以在电脑上打开项目文件夹，直接复制或压缩。',
    en: 'This project is only on this computer, so it can’t be exported here yet. Open the project folder on this computer to copy or compress it.',
  },
  exportEllipsis: { zh: '导出…', en: 'Export…' },

  // Stages
  idle: { zh: '导出项目文件', en: 'Export project files' },
  packing: { zh: '正在打包…', en: 'Creating archive…' },
  ready: { zh: '压缩包已准备好', en: 'Archive ready' },
  expired: { zh: '下载链接已过期', en: 'Download link expired' },
  error: { zh: '这次打包未完成', en: 'Archive could not be created' },

  // What to know about them
  idleNote: {
    zh: '排除 .env、密钥、依赖与缓存。压缩包保留 24 小时。',
    en: 'Excludes .env, secrets, dependencies and caches. Retained for 24 hours.',
  },
  expiredNote: {
    zh: '压缩包仍保留，可重新获取下载链接。',
    en: 'The archive is retained. Get a new download link.',
  },
  errorNote: { zh: '项目文件未改变。可重新打包。', en: 'Project files are unchanged. Try again.' },
  linkNote: { zh: '链接有效 15 分钟。', en: 'Link valid for 15 minutes.' },
  errorMissing: {
    zh: '云主机上找不到这个项目的文件，重新打包也无法完成。如果项目只在本机，请在电脑上打开项目文件夹，直接复制或压缩。',
    en: 'The project files couldn’t be found on the cloud server, so trying again won’t help. If the project is only on this computer, open its folder there to copy or compress it.',
  },

  // Actions
  start: { zh: '开始导出', en: 'Export' },
  retry: { zh: '重试打包', en: 'Retry archive' },
  newLink: { zh: '重新获取链接', en: 'Get new link' },
  downloadArchive: { zh: '下载压缩包', en: 'Download archive' },
  resubscribe: { zh: '重新订阅', en: 'Resubscribe' },
  renew: { zh: '续费恢复', en: 'Renew to resume' },

  // Failures
  notRunning: {
    zh: '云主机当前没有运行，恢复运行后才能导出。',
    en: 'The cloud server isn’t running. Export once it’s running again.',
  },
  plusExpired: {
    zh: 'Plus 已到期，重新订阅后自动恢复。',
    en: ' Plus has expired; it resumes automatically once you resubscribe.',
  },
  stopped: {
    zh: '云主机当前没有运行（可能已到期停机），续费恢复后才能导出。',
    en: 'The cloud server isn’t running (it may have stopped after expiring). Renew to resume, then export.',
  },
  ownerOnly: {
    zh: '只有项目所有者可以导出项目。',
    en: 'Only the project owner can export the project.',
  },
  failedWith: { zh: '导出失败：{error}', en: 'Export failed: {error}' },
} satisfies Record<string, TextPair>;
