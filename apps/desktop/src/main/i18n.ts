import { languageFromSystem } from '@qd/core/language.ts';
import { createListeners } from '@qd/core/listeners.ts';
import {
  formatMessage,
  type Language,
  type TextPair,
  type TextTemplate,
  type TextValues,
} from '@qd/core/text.ts';

// Chinese until the start-up has asked the system.
let current: Language = 'zh';
const changes = createListeners<Language>();

/** A text in the host's language of this moment. */
export function tr(message: TextTemplate, values?: TextValues): string {
  return formatMessage(message, current, values);
}

export function initMainLang(systemLanguages: readonly unknown[]): void {
  current = languageFromSystem(systemLanguages);
}

export function setMainLang(language: Language): void {
  if (language === current) return;
  current = language;
  changes.emit(language);
}

/** Returns the removal of the listener. */
export const onMainLangChange = changes.add;

/** Texts that several modules of the host share. */
export const mainCommon = {
  ok: { zh: '确定', en: 'OK' },
  cancel: { zh: '取消', en: 'Cancel' },
  tooFrequent: { zh: '操作太频繁，请稍后再试', en: 'Too many requests. Try again later.' },
  pickerBusy: { zh: '已有一个选择框在等待处理', en: 'Another folder picker is already open.' },
  confirmBusy: { zh: '已有一个确认框在等待处理', en: 'Another confirmation is already open.' },
  folderUnreadable: { zh: '读不了这个文件夹', en: 'Can’t read this folder.' },
  folderTooBroad: {
    zh: '这个文件夹范围太大，请选项目自己的文件夹',
    en: "This folder is too broad. Choose the project's own folder.",
  },
  untitledProject: { zh: '未命名项目', en: 'Untitled project' },
  notInGrantedFolder: {
    zh: '路径不在已授权的文件夹内',
    en: 'This path is outside the folders you allowed.',
  },
  fileNotGranted: {
    zh: '文件不在已授权的范围内',
    en: 'This file is outside the folders you allowed.',
  },
} satisfies Record<string, TextPair>;
