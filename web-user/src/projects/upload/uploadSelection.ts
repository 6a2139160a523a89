import { formatPair, type TextPair } from '@qd/core/text.ts';
import type { Translate } from '#kit/text/useT.ts';
import {
  classifyUploadPath,
  EXCLUSION_RULES,
  gitignoreMatcher,
  type ExclusionRule,
} from './exclusionRules.ts';
import { eachInSlices } from './inSlices.ts';
import type { UploadFile } from './readFolder.ts';
import { uploadTexts as texts } from './uploadTexts.ts';

export interface UploadSelection {
  included: readonly UploadFile[];
  excluded: readonly ExcludedFile[];
  /** The files by which one sees how the project is set up, even when they aren't uploaded. */
  configFiles: readonly string[];
}

export interface ExcludedFile {
  path: string;
  rule: ExclusionRule;
}

const MEBIBYTE = 1024 * 1024;
const GIBIBYTE = 1024 * MEBIBYTE;
const UPLOAD_LIMITS = { totalBytes: 2 * GIBIBYTE, files: 50_000, fileBytes: 100 * MEBIBYTE };

const CONFIG_FILES = [
  'package.json',
  'pnpm-lock.yaml',
  'yarn.lock',
  'package-lock.json',
  '.nvmrc',
  'pyproject.toml',
  'uv.lock',
  'requirements.txt',
  'Dockerfile',
  '.env.example',
  'Makefile',
  'go.mod',
  'Cargo.toml',
];

export async function filterUploadFiles(
  files: readonly UploadFile[],
  gitignore: string | undefined,
): Promise<UploadSelection> {
  const isIgnored = gitignoreMatcher(gitignore);
  const included: UploadFile[] = [];
  const excluded: ExcludedFile[] = [];
  const found = new Set<string>();
  await eachInSlices(files, (file) => {
    const { path } = file;
    const rule = classifyUploadPath(path) ?? (isIgnored(path) ? 'gitignore' : undefined);
    if (rule) excluded.push({ path, rule });
    else included.push(file);
    if (CONFIG_FILES.includes(path)) found.add(path);
  });
  return { included, excluded, configFiles: CONFIG_FILES.filter((name) => found.has(name)) };
}

export interface UploadWeight {
  bytes: number;
  /** The limit that is broken. */
  problem?: TextPair;
}

/** Asks the disk for the size of each file, which takes longer than anything else about choosing. */
export async function weighUpload(included: readonly UploadFile[]): Promise<UploadWeight> {
  let bytes = 0;
  let tooLarge: UploadFile | undefined;
  await eachInSlices(included, (entry) => {
    const { size } = entry.file;
    bytes += size;
    if (size > UPLOAD_LIMITS.fileBytes) tooLarge ??= entry;
  });

  if (bytes > UPLOAD_LIMITS.totalBytes) {
    return { bytes, problem: formatPair(texts.overTotal, { size: formatUploadSize(bytes) }) };
  }
  if (included.length > UPLOAD_LIMITS.files) {
    return { bytes, problem: formatPair(texts.overFiles, { n: included.length }) };
  }
  if (tooLarge) {
    const size = formatUploadSize(tooLarge.file.size);
    return { bytes, problem: formatPair(texts.overFile, { path: tooLarge.path, size }) };
  }
  return { bytes };
}

/** How many files stay here, and why; empty when all go. */
export function excludedSummary(excluded: readonly ExcludedFile[], t: Translate): string {
  if (excluded.length === 0) return '';
  const counts = new Map<ExclusionRule, number>();
  for (const { rule } of excluded) counts.set(rule, (counts.get(rule) ?? 0) + 1);
  const parts = [...counts].map(([rule, count]) => `${t(EXCLUSION_RULES[rule])} ${count}`);
  return t(texts.excluded, { n: excluded.length, list: parts.join(t(texts.listSep)) });
}

export function formatUploadSize(bytes: number): string {
  if (bytes >= GIBIBYTE) return `${(bytes / GIBIBYTE).toFixed(1)} GiB`;
  return `${(bytes / MEBIBYTE).toFixed(1)} MiB`;
}
