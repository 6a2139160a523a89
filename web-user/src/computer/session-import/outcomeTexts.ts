/*
 * Holds the Chinese and English wording for imports that did not simply succeed, as plain data
 * picked by key. One table has the general texts; the two others answer the same reasons of the
 * service, once for a chosen package file and once for a session read on this computer, where
 * advice such as exporting again would not fit. Both must satisfy ReasonTexts, a record over the
 * reasons in the contract, so a reason added there fails the type check until each table has a
 * text for it. Only the package table goes through withBrand, as it alone has a {brand} to fill.
 */
import type { SessionImportErrorReason } from '@qd/contracts/sessionImport.ts';
import type { TextPair } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

/** What the service says no to, for each of its reasons. */
export type ReasonTexts = Record<SessionImportErrorReason, TextPair>;

/**
 * Both languages of an entry must use the same placeholders, because the caller passes one set of
 * values whatever the language: {n} is the number of imports in limit but minutes in tooLong.
 * failedWith is for a failure that has a message of its own, and failed for one without: the
 * message "Odd" gives "Import failed: Odd", an empty one gives "Import failed. Try again", so no
 * text ends in a bare colon. The satisfies clause checks each entry as a TextPair yet keeps the
 * exact keys, so a misspelt key is an error where it is used.
 */
export const outcomeTexts = {
  limit: {
    zh: '今天已达 {n} 次导入上限，明天再试',
    en: 'You’ve reached today’s limit of {n} imports. Try again tomorrow',
  },
  failedWith: { zh: '导入失败：{msg}', en: 'Import failed: {msg}' },
  failed: { zh: '导入失败，请重试', en: 'Import failed. Try again' },
  network: {
    zh: '网络不通，导入没有完成，请重试',
    en: 'Network error. The import didn’t finish. Try again',
  },
  left: {
    zh: '已离开页面，导入仍在后台进行，稍后在侧栏查看',
    en: 'You left the page. The import continues in the background; check the sidebar later',
  },
  tooLong: {
    zh: '服务端处理超过 {n} 分钟仍未完成，请稍后重试',
    en: 'Processing took more than {n} minutes. Try again later',
  },
  canceled: { zh: '已取消', en: 'Canceled' },
} satisfies Record<string, TextPair>;

/** The user holds a file. */
export const packageReasons = withBrand({
  too_large: {
    zh: '文件太大：会话包不能超过 50 MB',
    en: 'The file is too large. Session packages can be up to 50 MB',
  },
  cshare_corrupt: {
    zh: '会话包已损坏，读不出内容，请重新导出',
    en: 'The session package is damaged and can’t be read. Export it again',
  },
  unsupported_version: {
    zh: '会话包的版本太新或太旧，请用最新版客户端重新导出',
    en: 'This session package version isn’t supported. Export it again with the latest app',
  },
  unsupported_source: {
    zh: '暂不支持这个来源的会话包，目前支持 Claude Code、Codex 和 {brand}',
    en: 'Session packages from this source aren’t supported yet. Claude Code, Codex and {brand} are supported',
  },
  unsupported_format: {
    zh: '文件格式不对，不是可以导入的会话记录',
    en: 'This file isn’t a session record that can be imported',
  },
  size_mismatch: {
    zh: '上传的文件不完整，请重新导入',
    en: 'The upload was incomplete. Import again',
  },
  sha256_mismatch: {
    zh: '上传的文件和选择的文件不一致，请重新导入',
    en: 'The uploaded file doesn’t match the one you chose. Import again',
  },
  already_imported: { zh: '这个会话已经导入过了', en: 'This session was already imported' },
  not_uploaded: {
    zh: '文件还没上传完，请重新导入',
    en: 'The file hasn’t finished uploading. Import again',
  },
  project_not_on_cloud: {
    zh: '所选项目只在本机，不能导入到云端，请换一个项目或导入为独立对话',
    en: 'The selected project is only on this computer and can’t be imported to the cloud. Choose another project or import as a standalone chat',
  },
  redact_failed: {
    zh: '敏感信息打码服务暂时不可用，请稍后再试',
    en: 'Redaction is temporarily unavailable. Try again later',
  },
  interrupted: {
    zh: '导入处理时间太长被中断了，请重新导入',
    en: 'The import took too long and was stopped. Import again',
  },
  busy: { zh: '现在导入的人太多，请稍后再试', en: 'Too many imports right now. Try again later' },
} satisfies ReasonTexts);

/** The app has read a session of this computer. */
export const localReasons = {
  too_large: { zh: '会话太大，不能超过 50 MB', en: 'The session is too large (max 50 MB)' },
  cshare_corrupt: {
    zh: '会话记录已损坏，读不出内容',
    en: 'The session record is damaged and can’t be read',
  },
  unsupported_version: {
    zh: '会话记录的版本不受支持',
    en: 'This session record version isn’t supported',
  },
  unsupported_source: {
    zh: '暂不支持这个来源的会话',
    en: 'Sessions from this source aren’t supported yet',
  },
  unsupported_format: {
    zh: '会话记录的格式认不出来，不能导入',
    en: 'The session record format isn’t recognized and can’t be imported',
  },
  size_mismatch: { zh: '上传的文件不完整，请重试', en: 'The upload was incomplete. Try again' },
  sha256_mismatch: {
    zh: '上传的文件和本机打码后的不一致，请重试',
    en: 'The uploaded file doesn’t match the redacted copy on this computer. Try again',
  },
  already_imported: { zh: '这个会话已经导入过了', en: 'This session was already imported' },
  not_uploaded: {
    zh: '文件还没上传完，请重试',
    en: 'The file hasn’t finished uploading. Try again',
  },
  project_not_on_cloud: {
    zh: '所选项目只在本机，不能导入到云端',
    en: 'The selected project is only on this computer and can’t be imported to the cloud',
  },
  redact_failed: {
    zh: '敏感信息打码服务暂时不可用，请稍后再试',
    en: 'Redaction is temporarily unavailable. Try again later',
  },
  interrupted: {
    zh: '导入处理时间太长被中断了，请重试',
    en: 'The import took too long and was stopped. Try again',
  },
  busy: { zh: '现在导入的人太多，请稍后再试', en: 'Too many imports right now. Try again later' },
} satisfies ReasonTexts;
