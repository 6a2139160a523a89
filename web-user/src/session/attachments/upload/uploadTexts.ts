import type { TextPair } from '@qd/core/text.ts';
import type { LocalCopyResult, LocalRefResult } from '@qd/core/ipc/records.ts';
import { attachmentTexts } from '../attachmentTexts.ts';

export const uploadTexts = {
  offline: {
    zh: '上传失败，请检查网络后重试',
    en: 'Upload failed. Check your network and try again',
  },
  refused: { zh: '上传失败（{status}）', en: 'Upload failed ({status})' },
} satisfies Record<string, TextPair>;

type RefusalReason = Extract<LocalRefResult | LocalCopyResult, { ok: false }>['reason'];

/** Why a file on this computer can't go to a session on this computer. */
export const refusalTexts: Record<Exclude<RefusalReason, 'too_large'>, TextPair> = {
  outside: {
    zh: '只能添加项目文件夹里的文件',
    en: 'Only files in the project folder can be added',
  },
  not_here: { zh: '这个任务不在这台电脑上执行', en: 'This task doesn’t run on this computer' },
  no_folder: {
    zh: '这台电脑上还没关联项目文件夹',
    en: 'No project folder is linked on this computer yet',
  },
  no_path: { zh: '读不到这个文件在本机的位置', en: 'Couldn’t find this file on this computer' },
  not_file: attachmentTexts.noFolders,
  no_space: { zh: '磁盘空间不足，复制未完成', en: 'Not enough disk space to copy this file' },
  io: {
    zh: '复制到项目文件夹时出错，重试后再发送',
    en: 'Couldn’t copy this file into the project folder. Retry before sending.',
  },
  cancelled: {
    zh: '复制到项目文件夹时出错，重试后再发送',
    en: 'Couldn’t copy this file into the project folder. Retry before sending.',
  },
  busy: {
    zh: '同时复制的文件太多，请稍后重试',
    en: 'Too many files are being copied. Retry in a moment.',
  },
};
