import type { TextTemplate } from '@qd/core/text.ts';
import { deviceUnavailableTexts } from '#app/services/deviceUnavailable.ts';

/** What the views of a project's files and commits say. */
export const projectCodeTexts = {
  sensitive: {
    zh: '敏感文件（如 .env、私钥）不在网页中显示。',
    en: 'Sensitive files (like .env and private keys) aren’t shown on the web.',
  },
  onlyLocal: deviceUnavailableTexts.project_not_on_cloud.title,
  onlyLocalHint: deviceUnavailableTexts.project_not_on_cloud.hint,
  afterCloud: { zh: '上云后显示', en: 'Shows up once it’s in the cloud' },
  afterCloudCommits: { zh: '上云后显示提交记录', en: 'Commits show up once it’s in the cloud' },
  commitsTo: { zh: '提交记录 · {branch}', en: 'Commits to {branch}' },
  files: { zh: '文件', en: 'Files' },
  readFailed: { zh: '读取{what}失败', en: 'Couldn’t load {what}' },
  unknownAuthor: { zh: '未知作者', en: 'Unknown author' },
  nFiles: { zh: '{n} 个文件', en: '{n} files' },
  moreFiles: {
    zh: '还有 {n} 个文件',
    en: '{n} more files',
  },
  loadingCommits: { zh: '正在加载提交记录…', en: 'Loading commits…' },
  loadingChanges: { zh: '正在读取改动的文件…', en: 'Loading changed files…' },
  changesFailed: { zh: '读取改动的文件失败：{error}', en: 'Couldn’t load changed files: {error}' },
  noCommits: { zh: '还没有提交', en: 'No commits yet' },
  today: { zh: '今天', en: 'Today' },
  moreFailed: {
    zh: '加载失败：{error}，可以再点“加载更多”重试',
    en: 'Couldn’t load: {error}. Click Load more to try again',
  },
  latestCommit: { zh: '最新提交', en: 'Latest commit' },
  loadingFiles: { zh: '正在加载文件…', en: 'Loading files…' },
  emptyDir: { zh: '这个目录是空的', en: 'This folder is empty' },
  truncatedList: { zh: '只列出前 1000 项', en: 'Showing the first 1,000 items' },
  notFound: { zh: '文件不存在或不可查看', en: 'File not found or can’t be viewed' },
  reading: { zh: '正在读取文件…', en: 'Reading file…' },
  truncatedFile: { zh: '文件较大，只显示前 1 MiB。', en: 'Large file — showing the first 1 MiB.' },
  binary: { zh: '二进制文件，暂不支持预览', en: 'Binary file — no preview available' },
  lines: { zh: '{n} 行', en: '{n} lines' },
  copyContents: { zh: '复制内容', en: 'Copy contents' },
} satisfies Record<string, TextTemplate>;
