import type { TextPair } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

export const localTexts = withBrand({
  source: { zh: '会话来源', en: 'Session source' },
  allSources: { zh: '全部来源', en: 'All sources' },
  search: { zh: '搜索会话或文件夹', en: 'Search sessions or folders' },
  // What the list leaves out
  hidden: { zh: '已隐藏 {n} 个', en: '{n} hidden' },
  hiddenSessions: { zh: '隐藏会话', en: 'Hidden sessions' },
  notListed: { zh: '这些没有列出', en: 'Not listed' },
  own: { zh: '{brand} 运行过的会话', en: 'Sessions run in {brand}' },
  temp: { zh: '临时文件夹中的会话', en: 'Sessions in temporary folders' },
  internal: {
    zh: '工具内部任务（自动审查、子 Agent）',
    en: 'Internal tasks (auto reviews, subagents)',
  },
  imported: { zh: '已导入的会话', en: 'Imported sessions' },
  checkedAppear: { zh: '勾选的会显示在列表里', en: 'Checked categories appear in the list' },
  // The list
  selectAll: { zh: '全选当前结果', en: 'Select all results' },
  showing: { zh: '当前 {n} 个', en: 'Showing {n}' },
  list: { zh: '可导入会话', en: 'Sessions to import' },
  selectProject: { zh: '选择项目 {name}', en: 'Select project {name}' },
  sessionCount: { zh: '{n} 个会话', en: '{n} sessions' },
  untitled: { zh: '未命名会话 {id}', en: 'Untitled session {id}' },
  tooLarge: { zh: '超过 {size}，不能导入', en: 'Larger than {size}, can’t be imported' },
  importing: { zh: '正在导入…', en: 'Importing…' },
  // In place of the list
  scanning: { zh: '正在扫描本机会话…', en: 'Scanning sessions on this computer…' },
  scanFailed: { zh: '读取本机会话失败', en: 'Couldn’t read sessions on this computer' },
  unknownError: { zh: '未知错误', en: 'Unknown error' },
  noMatch: { zh: '没有匹配的会话', en: 'No matching sessions' },
  noMatchHint: { zh: '试试其他关键词或来源', en: 'Try another keyword or source' },
  clearFilters: { zh: '清除筛选', en: 'Clear filters' },
  allImported: { zh: '本机会话都已导入', en: 'All sessions on this computer have been imported' },
  allHidden: { zh: '其余会话都已隐藏', en: 'The remaining sessions are hidden' },
  allHiddenHint: {
    zh: '在「已隐藏」里勾选的分类会显示在列表里',
    en: 'Categories you check under Hidden appear in the list',
  },
  none: { zh: '这台电脑上没有可导入的会话', en: 'No sessions to import on this computer' },
  noneHint: {
    zh: '目前支持 Claude Code 和 Codex 的本机会话',
    en: 'Claude Code and Codex sessions on this computer are supported',
  },
  // Below the list
  selected: { zh: '已选择 {n} 个会话', en: 'Selected {n} sessions' },
  selectSome: { zh: '选择要导入的会话', en: 'Select sessions to import' },
  clearSelection: { zh: '取消选择', en: 'Clear selection' },
  import: { zh: '导入', en: 'Import' },
  cantImport: {
    zh: '这个版本的客户端还不能导入本机会话',
    en: 'This version of the app can’t import local sessions',
  },
  // What came of it
  importedOne: { zh: '已导入「{title}」', en: 'Imported “{title}”' },
  importedCount: { zh: '已导入 {n} 个会话', en: 'Imported {n} sessions' },
  importedBefore: { zh: '{n} 个之前已导入过', en: '{n} were already imported' },
  failedCount: {
    zh: '{n} 个没有导入成功，已保留选择，可以再点“导入”重试',
    en: '{n} failed and are still selected. Click Import to retry',
  },
  skippedCount: {
    zh: '{n} 个超出今天剩余次数，没有导入',
    en: '{n} were not imported because today’s limit was reached',
  },
  noLongerListed: { zh: '已导入的会话不再列出。', en: 'Imported sessions are no longer listed.' },
  comma: { zh: '，', en: ', ' },
  stop: { zh: '。', en: '.' },
  // Of one session
  unsupportedSource: {
    zh: '这个版本的客户端还不能导入 {source} 会话',
    en: 'This version of the app can’t import {source} sessions',
  },
  uploadFailed: {
    zh: '上传失败（HTTP {status}），请重试',
    en: 'Upload failed (HTTP {status}). Try again',
  },
  uploadLost: {
    zh: '上传没有完成（网络不通或已取消），请重试',
    en: 'The upload didn’t finish (network error or canceled). Try again',
  },
} satisfies Record<string, TextPair>);
