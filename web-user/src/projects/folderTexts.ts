import type { TextPair } from '@qd/core/text.ts';

/** Why a folder of this computer can't belong to a project. */
export const folderTexts = {
  unreadable: {
    zh: '读不了这个文件夹，请检查权限后重试',
    en: 'Can’t read this folder. Check its permissions and try again.',
  },
  tooBroad: {
    zh: '这个文件夹范围太大，请选项目自己的文件夹',
    en: 'This folder is too broad. Choose the project’s own folder.',
  },
} satisfies Record<string, TextPair>;
