import { lookUp } from '@qd/core/lookUp.ts';
import type { IconName } from '../ui/index.ts';

/** How a file can be looked at. */
export type FilePreviewKind = 'pdf' | 'image' | 'markdown' | 'text';

/** What the highlighter calls the language of a file, by the end of the file's name. */
export const CODE_LANGUAGES = {
  ts: 'ts',
  tsx: 'tsx',
  js: 'js',
  jsx: 'jsx',
  mjs: 'js',
  cjs: 'js',
  json: 'json',
  py: 'python',
  go: 'go',
  rs: 'rust',
  java: 'java',
  rb: 'ruby',
  sh: 'bash',
  bash: 'bash',
  zsh: 'bash',
  yml: 'yaml',
  yaml: 'yaml',
  toml: 'ini',
  css: 'css',
  scss: 'scss',
  html: 'xml',
  xml: 'xml',
  sql: 'sql',
  c: 'c',
  h: 'c',
  cpp: 'cpp',
  kt: 'kotlin',
  swift: 'swift',
  php: 'php',
  dockerfile: 'dockerfile',
} as const;

const MARKDOWN = ['md', 'markdown'];
const PHOTOS = ['png', 'jpg', 'jpeg', 'webp', 'gif'];
const PHOTO_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];
const TEXTS = [
  'txt',
  'log',
  'csv',
  'tsv',
  'json',
  'jsonl',
  'yml',
  'yaml',
  'toml',
  'ini',
  'xml',
  'htm',
  'html',
  'css',
  'scss',
  'js',
  'jsx',
  'mjs',
  'cjs',
  'ts',
  'tsx',
  'py',
  'go',
  'rs',
  'java',
  'rb',
  'sh',
  'bash',
  'zsh',
  'sql',
  'c',
  'h',
  'cpp',
  'kt',
  'swift',
  'php',
];

/** Empty for a language that nobody knows. */
export function codeLanguageOf(path: string): string {
  const isDockerfile = /(?:^|\/)dockerfile$/i.test(path);
  return isDockerfile ? 'dockerfile' : (lookUp(CODE_LANGUAGES, extensionOf(path)) ?? '');
}

export function fileIconName(name: string, contentType = ''): IconName {
  const extension = extensionOf(name);
  if (MARKDOWN.includes(extension)) return 'file';
  if (extension === 'svg' || PHOTOS.includes(extension)) return 'image';
  if (extension === 'pdf') return 'filepdf';

  const type = contentType.toLowerCase();
  if (type === 'application/pdf') return 'filepdf';
  if (type.startsWith('image/')) return 'image';
  return type === 'text/markdown' ? 'file' : 'filecode';
}

/** Undefined for a file that can only be downloaded. A drawing counts as one: it may hold scripts. */
export function filePreviewKind(name: string, contentType = ''): FilePreviewKind | undefined {
  const extension = extensionOf(name);
  const type = contentType.toLowerCase().split(';', 1)[0]?.trim() ?? '';
  if (extension === 'pdf' || type === 'application/pdf') return 'pdf';
  if (PHOTOS.includes(extension) || PHOTO_TYPES.includes(type)) return 'image';
  if (MARKDOWN.includes(extension) || type === 'text/markdown') return 'markdown';
  const isText =
    TEXTS.includes(extension) || type.startsWith('text/') || type === 'application/json';
  return isText ? 'text' : undefined;
}

function extensionOf(path: string): string {
  return /\.([^./]*)$/.exec(path)?.[1]?.toLowerCase() ?? '';
}
