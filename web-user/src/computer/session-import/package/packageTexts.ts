/*
 * Holds the Chinese and English texts for the import pane and for a package file's way through
 * dialog, check, upload and result. Callers pick a pair by key and pass the values for its braces
 * on translation, so a placeholder needs the same name in both languages and at the caller.
 */
import type { TextPair } from '@qd/core/text.ts';

/**
 * The result line takes doneWithCount when the number of messages is known and done when it is
 * undefined, so a count of 0 still shows as "(0 messages)". The stage texts have the same keys as
 * the values of PackageStage, hashing, uploading and processing.
 */
export const packageTexts = {
  title: { zh: '会话导入', en: 'Import sessions' },
  desc: { zh: '导入其他工具的会话', en: 'Import sessions from other tools.' },
  fromFile: { zh: '从 .cshare 文件导入', en: 'Import from .cshare file' },
  refresh: { zh: '刷新会话', en: 'Refresh sessions' },
  soon: { zh: '本机会话导入即将开放', en: 'Importing sessions from this computer is coming soon' },
  onlyInApp: {
    zh: '本机会话请在桌面客户端里导入',
    en: 'Import sessions on this computer from the desktop app',
  },
  fromFileNow: { zh: '现在可以从 .cshare 文件导入', en: 'You can import from a .cshare file now' },
  usedUp: {
    zh: '今天的 {n} 次导入已用完，明天再试',
    en: 'You’ve used all {n} imports for today. Try again tomorrow',
  },
  // The dialog
  intro: {
    zh: '选择 .cshare 文件，预览要导入的会话。',
    en: 'Choose a .cshare file to preview sessions.',
  },
  choose: { zh: '选择会话文件', en: 'Choose a session file' },
  chooseHint: { zh: '请选择 .cshare 文件', en: 'Choose a .cshare file' },
  file: { zh: '{name}（{size}）', en: '{name} ({size})' },
  preview: { zh: '预览会话', en: 'Preview sessions' },
  import: { zh: '导入', en: 'Import' },
  messages: { zh: '{n} 条消息', en: '{n} messages' },
  // What is wrong with a file
  onlyPackages: {
    zh: '只能导入 .cshare 会话包',
    en: 'Only .cshare session packages can be imported',
  },
  empty: { zh: '文件是空的', en: 'The file is empty' },
  readFailed: { zh: '读取文件失败', en: 'Couldn’t read the file' },
  // How it goes
  hashing: { zh: '正在读取文件…', en: 'Reading file…' },
  uploading: { zh: '正在上传…', en: 'Uploading…' },
  processing: { zh: '正在导入…', en: 'Importing…' },
  uploadFailed: {
    zh: '上传失败（HTTP {status}），请重新导入',
    en: 'Upload failed (HTTP {status}). Import again',
  },
  doneWithCount: {
    zh: '已导入 {name}（{n} 条消息），导入的会话会新建一个对话，原会话不受影响。',
    en: 'Imported {name} ({n} messages). It opens as a new chat; the original session is unchanged.',
  },
  done: {
    zh: '已导入 {name}，导入的会话会新建一个对话，原会话不受影响。',
    en: 'Imported {name}. It opens as a new chat; the original session is unchanged.',
  },
} satisfies Record<string, TextPair>;
