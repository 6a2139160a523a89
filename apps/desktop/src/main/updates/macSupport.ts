/*
 * Helps when macOS doesn't take an update: it builds the address of an installer to fetch by hand,
 * clears the update cache and collects lines for the log. `createMacUpdateSupport` reads the
 * package's config and `Info.plist` once and hands the results to these three tasks. The diagnosis
 * compares the signature of the running app with those of the unpacked versions in the staging
 * folder, then adds the end of the error log. Commands go through `runCommand`, which can be
 * replaced.
 */
import { execFile } from 'node:child_process';
import { readdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { BRAND } from '@qd/brand/brand.ts';
import { appIdentity } from '@qd/brand/identity.ts';
import type { NativeStep } from './preparation.ts';

export interface MacUpdateSupportOptions {
  /** The folder `Contents/Resources` of the app. */
  resources: string;
  /** The user's `Library/Caches`. */
  cacheRoot: string;
  arch: string;
  isBeta: boolean;
  /** In place of the feed that the package names. */
  feed?: string;
  runCommand?: RunCommand;
}

/** Never fails: a code other than 0 tells. */
export type RunCommand = (
  file: string,
  args: string[],
) => Promise<{ code: number; output: string }>;

const CONFIG_FILE = 'updates.conf';
const ERROR_LOG = 'errors.log';
/**
 * A command that exceeds either limit is killed and ends up as code -1 in `run`.
 */
const COMMAND_LIMITS = { timeout: 30_000, maxBuffer: 1024 * 1024 };
const LOG_LINES = 20;
const LOG_LINE_LENGTH = 400;
const REASON_LENGTH = 300;

/** What the app can find out and mend on macOS when the system doesn't take an update. */
export async function createMacUpdateSupport(
  options: MacUpdateSupportOptions,
): Promise<Required<Pick<NativeStep, 'manualDownloadUrl' | 'diagnose' | 'clearCache'>>> {
  const { resources, cacheRoot, arch, isBeta, runCommand = run } = options;
  // A missing file reads as empty text, so creation still succeeds and only the tasks that need
  // its values do without.
  const read = (file: string) => readFile(file, 'utf8').catch(() => '');
  const config = parseUpdateConfig(await read(path.join(resources, CONFIG_FILE)));
  const bundleId = bundleIdFromPlist(await read(path.join(resources, '../Info.plist')));
  const feed = options.feed ?? config.feed;

  return {
    manualDownloadUrl: (version) => manualDownloadUrl({ feed, version, arch, isBeta }),
    async clearCache() {
      if (!config.cacheFolder) throw new Error('更新配置没有缓存目录名');
      await rm(path.join(cacheRoot, config.cacheFolder), { recursive: true, force: true });
    },
    diagnose: () =>
      collectUpdateDiagnostics({
        app: path.resolve(resources, '../..'),
        cacheRoot,
        bundleId,
        runCommand,
      }),
  };
}

/** Reads `feed` and `cacheFolder`, one a line. What could lead elsewhere counts as missing. */
export function parseUpdateConfig(text: string): { feed?: string; cacheFolder?: string } {
  // Takes the first line that starts with the name and a colon. Quotes go only if both ends match:
  // `'a'` becomes `a`, while `'a"` stays as it is.
  const valueOf = (name: string): string => {
    const value = new RegExp(`^${name}:(.*)$`, 'm').exec(text)?.[1]?.trim() ?? '';
    return /^(["'])(.*)\1$/.exec(value)?.[2] ?? value;
  };
  const feed = valueOf('feed');
  const cacheFolder = valueOf('cacheFolder');
  // `clearCache` deletes this folder with all its contents, so the name may hold no slash and
  // can't start with a dot: `..` is dropped. The feed loses its trailing slashes because
  // `manualDownloadUrl` adds its own.
  return {
    ...(/^https?:\/\//i.test(feed) && { feed: feed.replace(/\/+$/, '') }),
    ...(/^[\w@][\w@.-]*$/.test(cacheFolder) && { cacheFolder }),
  };
}

export function bundleIdFromPlist(plist: string): string | undefined {
  // Matches the XML form of the file only; in a binary one nothing is found, and the diagnosis
  // ends early.
  const id = /<key>CFBundleIdentifier<\/key>\s*<string>([^<]*)<\/string>/.exec(plist)?.[1];
  return id && /^[\w.-]+$/.test(id) ? id : undefined;
}

export function manualDownloadUrl(options: {
  feed: string | undefined;
  version: string;
  arch: string;
  isBeta: boolean;
}): string | undefined {
  const { feed, version, arch, isBeta } = options;
  // The version becomes part of a file name in the address: `1.3.0` passes, `../1.3.0` doesn't
  // because of its slash.
  if (!feed || !/^[\dA-Za-z.+-]+$/.test(version) || !['arm64', 'x64'].includes(arch)) {
    return undefined;
  }
  const { artifactPrefix } = appIdentity(BRAND, isBeta ? 'beta' : '', false);
  return `${feed}/${artifactPrefix}-${version}-${arch}.dmg`;
}

export interface DiagnosticsOptions {
  /** The app's bundle. */
  app: string;
  cacheRoot: string;
  bundleId: string | undefined;
  runCommand: RunCommand;
}

/** Lines for the log. What can't be read becomes a line as well. */
export async function collectUpdateDiagnostics(options: DiagnosticsOptions): Promise<string[]> {
  const { app, cacheRoot, bundleId, runCommand } = options;
  // The running app's signer is kept, as each staged version is compared with it below.
  const own = await signature(app, runCommand);
  const lines = [`当前应用 ${app}：${own.line}`];
  if (!bundleId) return [...lines, '读不到应用标识，找不到系统更新步骤的暂存目录'];

  const staging = path.join(cacheRoot, bundleId);
  const entries = await readdir(staging).catch(() => null);
  if (!entries) return [...lines, `没有暂存目录 ${staging}，系统可能还没开始处理更新包`];

  const staged = await stagedApps(staging, entries);
  if (staged.length === 0) {
    lines.push(`暂存目录里没有解开的新版本：${entries.join('、') || '空目录'}`);
  }
  for (const bundle of staged) {
    const { line, signer } = await signature(bundle, runCommand);
    // Compares authority and team together, so a difference in either counts as another signature.
    const isSame = signer === own.signer ? '一致' : '不一致';
    lines.push(`待安装 ${bundle}：${line}；与当前应用签名${isSame}`);
  }
  return [...lines, ...(await errorLog(path.join(staging, ERROR_LOG)))];
}

async function stagedApps(staging: string, entries: string[]): Promise<string[]> {
  const folders = entries.filter((name) => name.startsWith('update.'));
  const found = await Promise.all(
    folders.map(async (folder) => {
      // An unreadable folder, or a plain file with such a name, counts as empty and doesn't stop
      // the others.
      const names = await readdir(path.join(staging, folder)).catch(() => []);
      return names
        .filter((name) => name.endsWith('.app'))
        .map((name) => path.join(staging, folder, name));
    }),
  );
  return found.flat();
}

async function errorLog(file: string): Promise<string[]> {
  const text = await readFile(file, 'utf8').catch(() => null);
  if (text === null) return [`没有系统更新步骤的错误日志 ${file}`];
  // Blank lines don't count. With 25 others the heading says 25 in all and the last 20 follow.
  const lines = text.split('\n').filter((line) => line.trim() !== '');
  const last = lines.slice(-LOG_LINES);
  return [
    `系统更新步骤的错误日志（共 ${lines.length} 行，最后 ${last.length} 行）：`,
    ...last.map((line) => `  ${redact(line).slice(0, LOG_LINE_LENGTH)}`),
  ];
}

async function signature(
  bundle: string,
  runCommand: RunCommand,
): Promise<{ signer: string; line: string }> {
  const [check, details] = await Promise.all([
    runCommand('codesign', ['--verify', '--deep', '--strict', bundle]),
    runCommand('codesign', ['-dvv', bundle]),
  ]);
  // Keeps the last two lines of the output: `one`, `two`, `three` become `two / three`.
  const reason = check.output.trim().split('\n').slice(-2).join(' / ').slice(0, REASON_LENGTH);
  const verdict = check.code === 0 ? '校验通过' : `校验不通过：${reason}`;
  const own = signer(details.output);
  return { signer: own, line: `${verdict}，签名 ${own}` };
}

export function signer(details: string): string {
  // `codesign` can print several authorities, one a line; the pattern takes the first.
  const authority = /^Authority=(.*)$/m.exec(details)?.[1];
  const team = /^TeamIdentifier=(.*)$/m.exec(details)?.[1];
  if (!authority && !team) return '未签名或读不到签名信息';
  return `${authority ?? '?'}（Team ${team ?? '?'}）`;
}

/** Takes what a request may have carried for its sign-in out of a line. */
export function redact(line: string): string {
  // After `authorization`, everything up to a quote, comma or closing brace goes, the scheme
  // included. The second pattern catches tokens elsewhere and keeps the scheme: `Bearer abc`
  // becomes `Bearer ***`.
  return line
    .replaceAll(/(authorization["']?\s*[:=]\s*["']?)[^"',}]*/gi, '$1***')
    .replaceAll(/\b(Basic|Bearer)(\s+)[\w+/=.-]+/g, '$1$2***');
}

const run: RunCommand = (file, args) =>
  new Promise((resolve) => {
    execFile(file, args, COMMAND_LIMITS, (error, stdout, stderr) => {
      // Only an exit code is a number here. A program that isn't found has a text code and a
      // killed one has none, so both give -1.
      const code = error ? (typeof error.code === 'number' ? error.code : -1) : 0;
      // Both streams are joined because `codesign` writes its details to stderr.
      resolve({ code, output: stdout + stderr });
    });
  });
