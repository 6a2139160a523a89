/** What the runtime itself says. The host and the pages have texts of their own. */
const texts = {
  ok: { zh: '确定', en: 'OK' },
  cancel: { zh: '取消', en: 'Cancel' },
  pageSays: { zh: '网页 {host} 显示：', en: 'The page {host} says:' },
  stopBoxes: { zh: '不再显示此网页的对话框', en: 'Stop its dialogs' },
  downloaded: { zh: '已下载 {name}', en: 'Downloaded {name}' },
};

export type Texts = Record<keyof typeof texts, string>;

/** `language` is a tag as in "zh-CN". */
export function textsIn(language: string): Texts {
  const side = /^zh\b/i.test(language) ? 'zh' : 'en';
  return Object.fromEntries(Object.entries(texts).map(([key, pair]) => [key, pair[side]])) as Texts;
}
