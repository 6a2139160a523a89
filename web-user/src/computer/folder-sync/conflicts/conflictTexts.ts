/*
 * Holds what the conflict dialog says in both languages: fixed labels, the three choices, failure
 * reasons and file sizes. Labels are pairs or templates whose placeholders are filled when they
 * are shown. An error passes from its parsed helper code to a text pair, with broader fallbacks
 * behind it, so a caller has something to show for codes that aren't listed.
 */
import type { ConflictChoice } from '@qd/core/platform/sync.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair, TextTemplate } from '@qd/core/text.ts';
import { helperReason, parseHelperError } from '#app/helperErrors.ts';
import { commonWords } from '#kit/text/commonWords.ts';

export const conflictTexts = {
  title: { zh: '解决同步冲突', en: 'Resolve sync conflicts' },
  paused: { zh: '{name} · 已暂停同步这个项目', en: '{name} · Sync is paused for this project' },
  loading: { zh: '正在读取冲突', en: 'Loading conflicts' },
  loadFailed: { zh: '读取冲突失败：{why}', en: 'Couldn’t load conflicts: {why}' },
  none: { zh: '没有待处理的冲突了。', en: 'No conflicts left.' },
  intro: {
    zh: '本地和云端都改了下面 {n} 个文件的同一处，为避免互相覆盖，先由你决定保留哪一版。',
    // English needs a function because the noun changes with the count: 1 gives "this file", 3
    // gives "these 3 files". The Chinese sentence reads the same for any number.
    en: ({ n }) =>
      `Both this computer and the cloud changed the same lines in ${n === 1 ? 'this file' : `these ${n} files`}. Choose what to keep so nothing gets overwritten.`,
  },
  noMerge: {
    zh: '「让 AI 合并」暂未开放：服务端的 AI 合并还没就绪，目前请选择保留哪一版。',
    en: '“Merge with AI”: Not available yet: AI merge isn’t ready on the server. For now, choose which version to keep.',
  },
  merge: { zh: '让 AI 合并', en: 'Merge with AI' },
  chosen: { zh: '已选择', en: 'Selected' },
  elsewhere: {
    zh: '冲突在另一台电脑上，只能两份都保留',
    en: 'This conflict is on another computer, so you can only keep both',
  },
  localCopy: { zh: '本地版本另存为 {file}', en: 'Local version saved as {file}' },
  cloudCopy: { zh: '云端版本另存为 {file}', en: 'Cloud version saved as {file}' },
  count: { zh: '已处理 {done}/{all}', en: '{done} of {all} resolved' },
  later: { zh: '稍后处理', en: 'Later' },
  apply: { zh: '应用并继续同步', en: 'Apply and resume sync' },
  noPort: {
    zh: '这台电脑不能处理同步冲突',
    en: 'Sync conflicts can’t be resolved on this computer',
  },
  noFolder: {
    zh: '这个项目在这台电脑上没有同步文件夹',
    en: 'This project has no sync folder on this computer',
  },
} satisfies Record<string, TextTemplate>;

/**
 * `as const` keeps the literal values, while `satisfies` rejects a value that isn't a
 * `ConflictChoice`. It doesn't check that each possible choice is listed.
 */
export const CONFLICT_CHOICES = [
  { value: 'keep_local', text: { zh: '保留本地', en: 'Keep local' } },
  { value: 'keep_cloud', text: { zh: '保留云端', en: 'Keep cloud' } },
  { value: 'keep_both', text: { zh: '两份都保留', en: 'Keep both' } },
] as const satisfies readonly { value: ConflictChoice; text: TextPair }[];

const byCode: Readonly<Record<string, TextPair>> = {
  CONFLICT_NOT_FOUND: { zh: '这个冲突已经处理过了', en: 'This conflict was already resolved' },
  CONFLICT_ON_OTHER_DEVICE: {
    zh: '这个冲突在你的另一台电脑上，只能两份都保留，或到那台电脑上处理',
    en: 'This conflict is on your other computer. Keep both, or resolve it on that computer',
  },
  FOLDER_NOT_AUTHORIZED: {
    zh: '这台电脑上没有这个项目的文件夹了',
    en: 'This project’s folder is no longer on this computer',
  },
  LOCAL_IO: {
    zh: '读写本机文件失败，请检查文件是否被占用',
    en: 'Couldn’t read or write files on this computer. Check whether a file is in use',
  },
  SIGNED_OUT: {
    zh: '还没有登录，请重新登录后再试',
    en: 'You’re signed out. Sign in again and retry',
  },
};

/** Why a conflict couldn't be read or resolved. */
export function conflictErrorText(error: unknown): TextPair {
  // The order matters: a listed code gets its own wording even if the helper sent a reason, an
  // unlisted one shows that reason, and the general advice to retry comes last.
  return (
    lookUp(byCode, parseHelperError(error).code) ?? helperReason(error) ?? commonWords.tryAgainLater
  );
}

export function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  // One decimal below 10 KB, none from there on: 1,536 bytes give "1.5 KB" and 10,240 give "10
  // KB". KB is the largest unit, so 5 MB reads "5120 KB".
  return `${(bytes / 1024).toFixed(bytes < 10 * 1024 ? 1 : 0)} KB`;
}
