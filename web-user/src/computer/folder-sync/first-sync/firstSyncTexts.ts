/*
 * Supplies the wording for turning on sync and turns a failure into something the user can act on.
 * `syncErrorText` goes from the most specific sign to the least: marks inside the raw message,
 * then the code table, then the helper's own reason or a general hint. Its result has a full
 * sentence in `text`, and a bare reason in `why` only when no sentence of its own was found.
 */
import type { SyncMode } from '@qd/contracts/sync.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { helperReason, parseHelperError } from '#app/helperErrors.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { modeHintTexts } from '../options/syncModes.ts';

export const firstSyncTexts = {
  noPort: { zh: '这台电脑不能开启同步', en: 'Sync isn’t available on this computer' },
  title: { zh: '开启云端同步？', en: 'Turn on cloud sync?' },
  body: {
    zh: '「{name}」会上传到云端。上传后任务可以在云端运行，换台设备也能继续，或再下载到本地。',
    en: '“{name}” will be uploaded. Then tasks can run in the cloud, and you can continue on any device or download it again.',
  },
  next: {
    zh: '点「上传」后选择「{name}」在这台电脑上的文件夹',
    en: 'After you click Upload, choose the folder for “{name}” on this computer',
  },
  finePrint: {
    zh: '遵循 .gitignore，并始终跳过 node_modules、.env 和密钥文件。之后可在设置里改为自定义，按项目或任务单独设置。',
    en: 'Follows .gitignore and always skips node_modules, .env and secret files. Later you can choose Custom in Settings to set projects or chats individually.',
  },
  modeNotSaved: {
    zh: '同步方式没有保存：{error}',
    en: 'Sync setting wasn’t saved: {error}',
  },
  uploading: { zh: '正在把「{name}」上传到云端', en: 'Uploading “{name}” to the cloud' },
} satisfies Record<string, TextPair>;

/**
 * The dialog draws its options from this list in this order. It leaves out the custom mode, in
 * which projects are set one by one.
 */
export const FIRST_SYNC_MODES: readonly { value: SyncMode; title: TextPair; desc: TextPair }[] = [
  {
    value: 'auto',
    title: { zh: '自动同步（推荐）', en: 'Sync automatically (recommended)' },
    desc: modeHintTexts.auto,
  },
  {
    value: 'manual',
    title: { zh: '手动同步', en: 'Sync manually' },
    desc: {
      zh: '只上传这个项目，之后改动留在本机，切换运行位置时才同步',
      en: 'Upload only this project. Later changes stay on this computer and sync when you switch where it runs',
    },
  },
];

const NOT_ORIGIN: TextPair = {
  zh: '这个项目只能在创建它的电脑上开启同步',
  en: 'Sync can only be turned on from the computer that created this project',
};
/**
 * Shares the code `ENV_NOT_READY` with the table entry below, but here the server is already on
 * its way, so the advice is to wait and not to set one up.
 */
const PROVISIONING: TextPair = {
  zh: '云主机还在开通中，请稍后再试',
  en: 'Your cloud server is still being set up. Try again shortly',
};
/**
 * Two codes lead to this same text.
 */
const NO_PLAN: TextPair = {
  zh: '同步需要云主机套餐',
  en: 'Sync requires a cloud server plan',
};
const byCode: Readonly<Record<string, TextPair>> = {
  ENV_NOT_READY: {
    zh: '上传到云端需要先开通云主机',
    en: 'Set up a cloud server before uploading to the cloud',
  },
  FOLDER_UNREADABLE: {
    zh: '读不了这个文件夹，换一个试试',
    en: 'Couldn’t read this folder. Try another one',
  },
  INVALID_ARGUMENT: {
    zh: '这个文件夹范围太大，请选项目自己的文件夹',
    en: 'This folder is too broad. Choose the project’s own folder',
  },
  CONFLICT: {
    zh: '这个文件夹已经关联了别的项目，换一个试试',
    en: 'This folder is already linked to another project. Try another one',
  },
  SIGNED_OUT: {
    zh: '还没有登录，请重新登录后再试',
    en: 'You’re signed out. Sign in again and retry',
  },
  ENTITLEMENT_REQUIRED: NO_PLAN,
  PLAN_REQUIRED: NO_PLAN,
};
/**
 * `{why}` is filled in by `syncErrorText` for codes that the table doesn't know.
 */
const UPLOAD_FAILED: TextPair = { zh: '上传失败：{why}', en: 'Upload failed: {why}' };

/** Why a project's folder isn't kept in step. `why` alone where only the failure itself tells. */
export function syncErrorText(error: unknown): { text: TextPair; why?: TextPair } {
  const { code, raw } = parseHelperError(error);
  // Looks at the raw message and ignores the code, so this text wins even if the code has an entry
  // in the table.
  if (raw.includes('not_origin_device')) return { text: NOT_ORIGIN };
  // Has to come before the lookup, which would otherwise find `ENV_NOT_READY` and tell the user to
  // set up a server that is already being prepared.
  if (code === 'ENV_NOT_READY' && raw.includes('provisioning')) return { text: PROVISIONING };
  const known = lookUp(byCode, code);
  // No `why` here, so callers can tell a complete sentence from a mere reason by whether it is
  // present.
  if (known) return { text: known };
  const why = helperReason(error) ?? commonWords.tryAgainLater;
  // For "HELPER_ERROR: disk" the text is "Upload failed: disk" and `why` is "disk". A caller for
  // which "upload" is the wrong word can put its own opening before `why`.
  return { text: formatPair(UPLOAD_FAILED, { why }), why };
}
