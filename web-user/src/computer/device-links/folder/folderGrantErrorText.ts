/*
 * Turns a failed folder grant into a sentence for the user, by the error's code where the table
 * knows it and otherwise from the reason the error carries.
 */
import { lookUp } from '@qd/core/lookUp.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { helperReason, parseHelperError } from '#app/helperErrors.ts';
import { commonWords } from '#kit/text/commonWords.ts';

/**
 * Shared by two codes that call for the same step from the user: choosing another folder.
 */
const NOT_KEPT: TextPair = {
  zh: '这台电脑没有记下这个文件夹，请换一个文件夹再试',
  en: 'This computer didn’t keep that folder. Choose another folder and try again.',
};

const byCode: Readonly<Record<string, TextPair>> = {
  FOLDER_UNREADABLE: {
    zh: '读不了这个文件夹，换一个试试',
    en: 'Can’t read this folder. Try another one.',
  },
  INVALID_ARGUMENT: {
    zh: '这个文件夹范围太大，请选项目自己的文件夹',
    en: 'This folder is too broad. Choose the project’s own folder.',
  },
  CONFLICT: {
    zh: '这个文件夹已经关联了别的项目，换一个试试',
    en: 'This folder is already linked to another project. Try another one.',
  },
  WORKDIR_NOT_KEPT: NOT_KEPT,
  LOCAL_EXEC_NEED_FOLDER: NOT_KEPT,
  SIGNED_OUT: {
    zh: '还没有登录，请重新登录后再试',
    en: 'You’re not signed in. Sign in again and retry.',
  },
};
const OTHER: TextPair = { zh: '授权失败：{msg}', en: 'Couldn’t grant access: {msg}' };

/** Why a project didn't get its folder on this computer. */
export function folderGrantErrorText(error: unknown): TextPair {
  // A known code wins over the error's own message. Only an unknown code shows that message inside
  // `OTHER`, and without a message the text asks to try again later.
  return (
    lookUp(byCode, parseHelperError(error).code) ??
    formatPair(OTHER, { msg: helperReason(error) ?? commonWords.tryAgainLater })
  );
}
