/** What the runtime itself says. The host and the pages have texts of their own. */
const texts = {
  ok: { zh: '确定', en: 'OK' },
  cancel: { zh: '取消', en: 'Cancel' },
  pageSays: { zh: '网页 {host} 显示：', en: 'The page {host} says:' },
  stopBoxes: { zh: '不再显示此网页的对话框', en: 'Stop its dialogs' },
  diskFull: { zh: '{name} 无法运行：磁盘已满。', en: '{name} can’t run: the disk is full.' },
  cannotWrite: {
    zh: '{name} 无法运行：不能写入 {folder}。',
    en: '{name} can’t run: it can’t write to {folder}.',
  },
  noAnswer: {
    zh: '{name} 已经打开，但没有响应。请稍候，或结束它后重新打开。',
    en: '{name} is open but doesn’t respond. Wait a moment, or end it and open it again.',
  },
  keepsCrashing: {
    zh: '{name} 无法运行：它使用的浏览器反复崩溃。',
    en: '{name} can’t run: the browser that it uses keeps crashing.',
  },
  cannotRun: { zh: '{name} 无法运行：{error}', en: '{name} can’t run: {error}' },
  downloaded: { zh: '已下载 {name}', en: 'Downloaded {name}' },
};

export type Texts = Record<keyof typeof texts, string>;

/** `language` is a tag as in "zh-CN". */
export function textsIn(language: string): Texts {
  const side = /^zh\b/i.test(language) ? 'zh' : 'en';
  return Object.fromEntries(Object.entries(texts).map(([key, pair]) => [key, pair[side]])) as Texts;
}
