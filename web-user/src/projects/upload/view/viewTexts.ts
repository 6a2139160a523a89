import type { TextTemplate, TextValues } from '@qd/core/text.ts';
import { pluralWord } from '#kit/text/brand.ts';

/** `n` may hold separators of thousands, and is many then. */
const files = ({ n = 0 }: TextValues) => pluralWord(n, 'file', 'files');

export const viewTexts = {
  dropHere: { zh: '把项目文件夹拖到这里', en: 'Drop a project folder here' },
  or: { zh: '或者', en: 'or' },
  chooseFolder: { zh: '选择文件夹…', en: 'Choose folder…' },
  chooseFolderLabel: { zh: '选择文件夹', en: 'Choose folder' },
  dropAFolder: { zh: '请拖入一个文件夹', en: 'Drop a folder' },
  readFolderFailed: { zh: '读取文件夹失败：{error}', en: 'Couldn’t read the folder: {error}' },
  nFiles: { zh: '{n} 个文件', en: (values) => `${values.n} ${files(values)}` },
  readingSizes: { zh: '正在读取大小…', en: 'Reading sizes…' },
  noConfig: {
    zh: '没有找到常见配置文件，AI 会根据代码推断，必要时问你',
    en: 'No common config files — AI will infer the setup and ask when needed',
  },
  changeFolder: { zh: '更换文件夹…', en: 'Change folder…' },
  willUpload: {
    zh: '将上传 {n} 个文件，共 {size}',
    en: (values) => `${values.n} ${files(values)} to upload, ${values.size} total`,
  },
  joinComma: { zh: '，{text}', en: ', {text}' },
  removeBig: {
    zh: '{problem}。请去掉体积大的目录后重新选择。',
    en: '{problem}. Remove large folders and choose again.',
  },
  nothingToUpload: {
    zh: '过滤后没有可上传的文件。',
    en: 'Nothing left to upload after filtering.',
  },
  uploadInfo: { zh: '上传说明', en: 'About uploads' },
  uploadNote: {
    zh: '上传时会跳过 .gitignore 中的内容、node_modules 和 .env 等敏感文件；上限 2 GiB、5 万个文件、单文件 100 MiB。',
    en: 'Uploads skip anything in .gitignore, node_modules, and sensitive files like .env. Limits: 2 GiB, 50,000 files, 100 MiB per file.',
  },
  uploadNoteThis: { zh: '本次{text}。', en: ' This time: {text}.' },
  cancelUpload: { zh: '取消上传', en: 'Cancel upload' },
  stepPack: { zh: '打包', en: 'Pack' },
  stepCheck: { zh: '校验', en: 'Check' },
  stepImport: { zh: '导入云主机', en: 'Import to cloud server' },
  packing: { zh: '正在打包…', en: 'Packing…' },
  packedFiles: {
    zh: '{n} 个文件 · {size}',
    en: (values) => `${values.n} ${files(values)} · ${values.size}`,
  },
  uploadProgress: { zh: '上传进度', en: 'Upload progress' },
  checking: { zh: '服务端过滤与校验中…', en: 'Filtering and checking…' },
  passed: { zh: '已通过', en: 'Passed' },
  importing: { zh: '正在导入…', en: 'Importing…' },
  uploadingPct: { zh: '正在上传 {pct}%', en: 'Uploading {pct}%' },
  notKept: {
    zh: '已上传的数据不会保留，重试将重新开始上传',
    en: 'Uploaded data is not kept. Retrying starts over',
  },
  autoExclude: {
    zh: '上传时自动排除 {gitignore} 中的文件、{nm} 与 {env}',
    en: 'Uploads automatically skip files in {gitignore}, {nm} and {env}',
  },
  pathTooLongShort: { zh: '路径过长，无法打包', en: 'Path too long to pack' },
  pathTooLongHint: {
    zh: '打包格式限制文件名不超过 {nameMax} 字节、所在目录不超过 {prefixMax} 字节（按 UTF-8 计，中文、日文每字 3 字节），下面这个路径共 {bytes} 字节。请缩短「{name}」这个文件或目录名，再重新选择文件夹重试。',
    en: 'The archive format allows at most {nameMax} bytes for the file name and {prefixMax} bytes for its folder path (UTF-8; each Chinese or Japanese character takes 3 bytes). The path below is {bytes} bytes. Shorten the file or folder name “{name}”, then choose the folder again and retry.',
  },
  copyPath: { zh: '复制路径', en: 'Copy path' },
} satisfies Record<string, TextTemplate>;
