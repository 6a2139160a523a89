import type { TextPair } from '@qd/core/text.ts';

export const uploadTexts = {
  overTotal: {
    zh: '过滤后共 {size}，超过 2 GiB 上限',
    en: '{size} after filtering — over the 2 GiB limit',
  },
  overFiles: {
    zh: '过滤后共 {n} 个文件，超过 5 万个上限',
    en: '{n} files after filtering — over the 50,000-file limit',
  },
  overFile: {
    zh: '{path} 有 {size}，超过单文件 100 MiB 上限',
    en: '{path} is {size} — over the 100 MiB per-file limit',
  },
  excluded: { zh: '已排除 {n} 个：{list}', en: '{n} excluded: {list}' },
  listSep: { zh: '、', en: ', ' },
  ruleSensitive: { zh: '凭据或配置目录', en: 'credential or config folders' },
  ruleEnv: { zh: '.env 文件', en: '.env files' },
  rulePrivateKey: { zh: '私钥', en: 'private keys' },
  ruleCert: { zh: '证书', en: 'certificates' },
  ruleGitignore: { zh: '.gitignore 忽略', en: 'ignored by .gitignore' },
  ruleGitDir: { zh: '.git 目录', en: '.git folder' },
  unreadable: {
    zh: '读取「{path}」失败，选择文件夹后它可能有改动。请重新选择文件夹',
    en: 'Couldn’t read “{path}”. It may have changed since you chose the folder. Choose the folder again',
  },
  pathTooLong: {
    zh: '路径过长，无法打包：{path}（{bytes} 字节）。打包格式限制文件名不超过 {nameMax} 字节、所在目录不超过 {prefixMax} 字节（按 UTF-8 计，中文、日文每字 3 字节）。请缩短「{name}」这个文件或目录名，再重新选择文件夹重试。',
    en: 'Path too long to pack: {path} ({bytes} bytes). The archive format allows at most {nameMax} bytes for the file name and {prefixMax} bytes for its folder path (UTF-8; each Chinese or Japanese character takes 3 bytes). Shorten the file or folder name “{name}”, then choose the folder again and retry.',
  },
} satisfies Record<string, TextPair>;
