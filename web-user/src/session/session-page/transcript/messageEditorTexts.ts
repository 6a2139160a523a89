import type { TextPair } from '@qd/core/text.ts';

export const messageEditorTexts = {
  label: { zh: '修改消息', en: 'Edit message' },
  interrupts: {
    zh: '会先停止当前这一轮，再从这条重新运行；已做的文件改动不会撤销',
    en: 'Stops the current turn, then reruns from here. File changes already made aren’t undone',
  },
  discards: {
    zh: '从这条重新运行，之后的记录会作废',
    en: 'Reruns from here; the records after it are discarded',
  },
  rerun: { zh: '重新运行', en: 'Rerun' },
  stopping: { zh: '正在停止…', en: 'Stopping…' },
  isRunning: {
    zh: '会话正在运行或在另一端运行，先停止本轮再修改',
    en: 'This chat is running here or elsewhere. Stop the turn before editing',
  },
  unsupported: {
    zh: '当前 Agent 不支持修改已发的消息',
    en: 'This agent doesn’t support editing sent messages',
  },
  failed: { zh: '修改失败：{msg}', en: 'Couldn’t edit: {msg}' },
} satisfies Record<string, TextPair>;
