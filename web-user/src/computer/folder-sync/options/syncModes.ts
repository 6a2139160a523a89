/*
 * Holds the Chinese and English wording for sync modes, for where a mode comes from and for a
 * failed save, with two pure functions beside it. One picks the hint for a choice and fills the
 * name of the default mode into the custom hint. The other turns the mode stored for the user into
 * a choice that can be shown as selected.
 */
import type { SyncMode, SyncSettings } from '@qd/contracts/sync.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';

export const modeNameTexts: Readonly<Record<SyncSettings['mode'], TextPair>> = {
  auto: commonWords.auto,
  manual: { zh: '手动', en: 'Manual' },
  inherit: { zh: '跟随', en: 'Follow' },
  custom: { zh: '自定义', en: 'Custom' },
};

/** Where a mode comes from. */
export const sourceNameTexts: Readonly<Record<SyncSettings['effective_source'], TextPair>> = {
  user: { zh: '用户默认', en: 'your default' },
  project: { zh: '项目设置', en: 'project settings' },
  session: { zh: '任务设置', en: 'task settings' },
};

export const modeTexts = {
  title: { zh: '同步方式', en: 'Sync' },
  unavailable: { zh: '暂未开放', en: 'Not available yet' },
  failed: {
    zh: '同步方式保存失败：{error}',
    en: 'Couldn’t save the sync setting: {error}',
  },
} satisfies Record<string, TextPair>;

/** What a mode means for all projects. */
export const modeHintTexts: Readonly<Record<SyncMode, TextPair>> = {
  auto: {
    zh: '所有项目和任务自动同步，本地和云端无差别',
    en: 'All projects and chats stay in sync — local and cloud feel the same',
  },
  manual: {
    zh: '改动留在本机，切换运行位置时才同步',
    en: 'Changes stay on this computer and sync only when you switch where it runs',
  },
};

const CUSTOM_HINT: TextPair = {
  zh: '按项目、任务分别设置；没有单独设置的跟随“自定义默认”（现在{mode}）',
  en: 'Set projects or chats individually; the rest follow the Custom default (now {mode})',
};

/**
 * For 'custom' with customDefault 'manual', the whole name pair goes into {mode}, so each language
 * gets its own word: “(now Manual)” in English.
 */
export function modeHint(mode: SyncMode | 'custom', customDefault: SyncMode): TextPair {
  return mode === 'custom'
    ? formatPair(CUSTOM_HINT, { mode: modeNameTexts[customDefault] })
    : modeHintTexts[mode];
}

/** The user's own choice. Somebody who has never chosen has everything synced. */
export function userModeOf({ mode }: Pick<SyncSettings, 'mode'>): SyncMode | 'custom' {
  // The user's level has no level above it to follow, so 'inherit' counts as 'auto'; the other
  // three modes pass unchanged.
  return mode === 'inherit' ? 'auto' : mode;
}
