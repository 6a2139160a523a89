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
  noBrowser: {
    zh: '找不到浏览器。请安装 Chromium、Chrome 或 Edge，或用环境变量 CHROMIUM 指定一个。',
    en: 'No browser found. Install Chromium, Chrome or Edge, or name yours in CHROMIUM.',
  },
  browserIsSnap: {
    zh: '{program} 是 snap 软件包，无法读写应用的数据。请安装 Chrome 或 Edge，或用环境变量 CHROMIUM 指定其他浏览器。',
    en: '{program} is a snap, which can’t reach the app’s data. Install Chrome or Edge, or name another browser in CHROMIUM.',
  },
  browserLacksDisplay: {
    zh: '{program} 无法在显示器 {display} 上启动。请检查它是否可用，或用环境变量 CHROMIUM 指定其他浏览器。',
    en: '{program} doesn’t start on display {display}. Is that one there? Else name another browser in CHROMIUM.',
  },
  browserFails: {
    zh: '{program} 无法启动。请用环境变量 CHROMIUM 指定其他浏览器。',
    en: '{program} doesn’t start. Name another browser in CHROMIUM.',
  },
  cannotRun: { zh: '{name} 无法运行：{error}', en: '{name} can’t run: {error}' },
  downloaded: { zh: '已下载 {name}', en: 'Downloaded {name}' },
};

/**
 * The same keys as the table, each with the text of one language, so a new entry there is required
 * here at once.
 */
export type Texts = Record<keyof typeof texts, string>;

/** The text with what stands for its names in braces. */
export function fill(text: string, values: Readonly<Record<string, string>>): string {
  // Goes over the text once, so braces in a value that was put in stay as they are. A name without
  // a value also stays: "{name}: {error}" with only name = "Notes" gives "Notes: {error}". An
  // empty string counts as a value.
  return text.replace(/\{(\w+)\}/g, (name: string, key: string) => values[key] ?? name);
}

/** `language` is a tag as in "zh-CN". */
export function textsIn(language: string): Texts {
  // Only the first part of the tag counts, in either case: "zh", "zh-CN" and "ZH-TW" give Chinese.
  // "zha" has no word boundary after the h and gives English, as does the empty string.
  const side = /^zh\b/i.test(language) ? 'zh' : 'en';
  // `fromEntries` forgets which keys there are, so the cast brings them back.
  return Object.fromEntries(Object.entries(texts).map(([key, pair]) => [key, pair[side]])) as Texts;
}
