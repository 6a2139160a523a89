import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { messageOf } from '@qd/core/messageOf.ts';
import type { App } from '@qd/shell/app.ts';
import { createEmitter } from '@qd/shell/emitter.ts';
import type { Partition } from '@qd/shell/partition.ts';
import type { Log } from '../log/fileLog.ts';
import { runTool } from '../system/runTool.ts';
import {
  INCOMING_FOLDER,
  type InstalledApp,
  keepVersion,
  makeCurrent,
  refusedVersion,
  startProgram,
  tryVersion,
  versionFolder,
  VERSIONS_FOLDER,
} from './installedApp.ts';
import { readRelease, type Release, RELEASE_FILE, SIGNATURE_FILE } from './release.ts';
import type { Updater, UpdaterEvents } from './updater.ts';
import { isNewer } from './version.ts';

export interface PackageUpdaterOptions {
  installed: InstalledApp;
  /** Address of the folder that holds the newest package and its record. */
  feed: string;
  /** Of the only one whose packages count. */
  publicKey: string;
  fetch: Partition['fetch'];
  app: Pick<App, 'on' | 'quit'>;
  log: Log;
}

const FEED_TIMEOUT_MS = 30_000;
const MAX_RECORD_BYTES = 65_536;
const PROGRESS_INTERVAL_MS = 250;
const UNPACK_LIMITS = { timeoutMs: 300_000, maxOutputBytes: 1024 * 1024 };

/**
 * Replaces the installed app by signed packages, never by an older one. The new version is unpacked
 * beside the running one and takes its place when the app quits, for whatever reason.
 */
export function createPackageUpdater(options: PackageUpdaterOptions): Updater {
  const { installed, feed, publicKey, fetch, app, log } = options;
  const events = createEmitter<UpdaterEvents>();
  let offered: Release | null = null;
  let readyVersion: string | null = null;
  let isRestarting = false;

  async function readFile(name: string): Promise<string> {
    const signal = AbortSignal.timeout(FEED_TIMEOUT_MS);
    const response = await fetch(`${feed}/${name}`, { signal });
    const chunks: Uint8Array[] = [];
    for await (const chunk of bodyOf(response, MAX_RECORD_BYTES)) chunks.push(chunk);
    return Buffer.concat(chunks).toString();
  }

  /** Writes only what the record promises. */
  async function fetchPackage({ file, size, sha512 }: Release, target: string): Promise<void> {
    const response = await fetch(`${feed}/${file}`);
    const digest = createHash('sha512');
    const speed = createSpeedometer(size, (progress) => events.emit('progress', progress));
    await pipeline(
      bodyOf(response, size),
      async function* (chunks) {
        for await (const chunk of chunks) {
          digest.update(chunk);
          speed.count(chunk.length);
          yield chunk;
        }
      },
      createWriteStream(target),
    );
    if (digest.digest('base64') !== sha512) throw new Error('更新包的校验值不符');
  }

  async function install(release: Release): Promise<void> {
    const { version } = release;
    const incoming = path.join(installed.root, INCOMING_FOLDER);
    await rm(incoming, { recursive: true, force: true });
    await mkdir(incoming);
    try {
      const archive = path.join(incoming, 'package');
      await fetchPackage(release, archive);
      const intoFolder = ['-C', incoming, '--strip-components=1'];
      await runTool('tar', ['-xzf', '-', ...intoFolder], { ...UNPACK_LIMITS, input: archive });
      await removeOtherVersions();
      await rename(
        path.join(incoming, VERSIONS_FOLDER, version),
        versionFolder(installed, version),
      );
    } finally {
      await rm(incoming, { recursive: true, force: true });
    }
  }

  /** The version before this one was kept until now, for a user who has to go back. */
  async function removeOtherVersions(): Promise<void> {
    // It may have been started by hand, beside another one that the link leads to.
    makeCurrent(installed, installed.version);
    for (const version of await readdir(path.join(installed.root, VERSIONS_FOLDER))) {
      if (version === installed.version) continue;
      await rm(versionFolder(installed, version), { recursive: true, force: true });
    }
  }

  app.on('page-created', ({ kind, on }) => {
    if (kind === 'window') on('load-finished', () => keepVersion(installed));
  });
  // Nothing holds the quit up any more.
  app.on('will-quit', () => {
    try {
      if (readyVersion !== null) tryVersion(installed, readyVersion);
    } catch (error) {
      log(`[updates] 切换到 ${readyVersion} 失败：${messageOf(error)}`);
    }
    if (isRestarting) startAfterThisProcess(startProgram(installed));
  });

  return {
    on: events.on,
    async check() {
      events.emit('checking');
      const [record, signature] = await Promise.all([
        readFile(RELEASE_FILE),
        readFile(SIGNATURE_FILE),
      ]);
      const release = readRelease(record, signature, publicKey);
      const { version } = release;
      if (isNewer(version, installed.version) && version !== refusedVersion(installed)) {
        offered = release;
        events.emit('found', { version, files: [release] });
      } else {
        offered = null;
        events.emit('nothing-newer');
      }
    },
    async download() {
      if (!offered) throw new Error('没有可下载的更新');
      const { version } = offered;
      readyVersion = null;
      await install(offered);
      readyVersion = version;
      events.emit('downloaded', { version });
    },
    quitAndInstall() {
      isRestarting = true;
      app.quit();
    },
    cancelRestart() {
      isRestarting = false;
    },
  };
}

/** Fails as soon as there is more than expected. */
async function* bodyOf(response: Response, maxBytes: number): AsyncGenerator<Uint8Array> {
  if (!response.ok || !response.body) throw new Error(`HTTP ${response.status}`);
  let bytes = 0;
  for await (const chunk of response.body) {
    bytes += chunk.length;
    if (bytes > maxBytes) throw new Error('更新源的文件过大');
    yield chunk;
  }
}

function createSpeedometer(
  size: number,
  onProgress: (progress: UpdaterEvents['progress']) => void,
) {
  let bytes = 0;
  let toldBytes = 0;
  let toldAt = performance.now();
  return {
    count(more: number): void {
      bytes += more;
      const elapsedMs = performance.now() - toldAt;
      if (elapsedMs < PROGRESS_INTERVAL_MS) return;
      const bytesPerSecond = Math.round(((bytes - toldBytes) / elapsedMs) * 1000);
      onProgress({ percent: (bytes / size) * 100, bytesPerSecond });
      toldBytes = bytes;
      toldAt += elapsedMs;
    },
  };
}

/**
 * Started earlier, the new version would find the old one still there, hand over to it and end. The
 * shell reads from this process, and so gets to its second command when that is gone.
 */
function startAfterThisProcess(program: string): void {
  const child = spawn('/bin/sh', ['-c', 'read -r _; exec "$0"', program], {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  child.on('error', () => {});
  child.unref();
}
