/*
 * Has the helper program write a copy of a session into a folder of its own, checks that copy, and
 * holds it under a random token until it is uploaded, discarded or expired. `stage` covers the way
 * in and `drop` is the one way out of the map, whatever the cause. The counters around them matter
 * because staging takes time: `stagingCount` reserves places for copies on their way, and `era`
 * exposes those that arrive after everything was discarded. `sweep` should be called before the
 * first staging, which then waits for it.
 */
import { randomUUID } from 'node:crypto';
import { lstat, mkdir, readdir, realpath, rm } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { CreateSessionImportRequest } from '@qd/contracts/sessionImport.ts';
import type { ImportUploadResult, StagedImport } from '@qd/core/ipc/records.ts';
import { isRecord } from '@qd/core/json.ts';
import { briefError } from '../helper/error.ts';
import type { HelperUserDeps, LocalImporter } from '../localServices.ts';
import { putFile, putLimits } from './putFile.ts';

/** The two forms in which the local execution program writes a session. */
const KIND = {
  claude_jsonl: { method: 'session_import.prepare', contentType: 'application/x-ndjson' },
  cshare: { method: 'session_import.pack', contentType: 'application/zip' },
} as const;

/**
 * Counts copies being written, waiting and uploading alike.
 */
const MAX_STAGED = 8;
/**
 * 50 MiB, or 52,428,800 bytes; a copy of exactly that size still passes.
 */
const MAX_BYTES = 50 * 1024 * 1024;
/**
 * Half an hour from staging; the start of an upload stops this clock.
 */
const TTL_MS = 1_800_000;
const CREATE_TIMEOUT_MS = 30_000;
const UPLOAD_TOTAL_MS = 600_000;

/** A private copy of a session that waits for its upload, or is under way. */
interface StagedFile extends Omit<StagedImport, 'token' | 'redactHits'> {
  path: string;
  expiry: NodeJS.Timeout;
  /**
   * Set as soon as the upload starts, so its presence also marks the token as used.
   */
  upload?: AbortController;
}

const broken = (): Error => new Error('HELPER_ERROR: 打码结果不完整');
/**
 * Thrown for a token that is unknown, dropped or already uploading; the caller can't tell which.
 */
const expired = (): Error => new Error('NOT_FOUND: 临时文件已过期，请重新导入');

/**
 * Brings sessions of agent tools on this computer into the service. The program writes a redacted copy
 * into a folder of the app; the page holds a token for it, and learns neither path nor address.
 *
 *   staged ──→ uploading ──→ gone
 *     └── expired, discarded ──↑
 */
export function createLocalImporter(deps: HelperUserDeps): LocalImporter {
  const { shell, log, kelvanePost, helperRequest } = deps;
  const dir = path.join(shell.app.paths.userData, 'local-imports');
  const limits = putLimits(deps);
  const staged = new Map<string, StagedFile>();
  let stagingCount = 0;
  /** Counts how often everything was discarded. */
  let era = 0;
  let sweeping: Promise<void> = Promise.resolve();
  // Kept after the first success, so the folder is made and resolved once.
  let ready: Promise<string> | null = null;

  /** The real path of the folder for the copies. */
  function stagingFolder(): Promise<string> {
    // Waiting for the sweep keeps it from deleting a new copy. The path is resolved because
    // `writeCopy` compares it literally with the one that the program returns.
    ready ??= sweeping
      .then(() => mkdir(dir, { recursive: true, mode: 0o700 }))
      .then(() => realpath(dir))
      .catch((error: unknown) => {
        // Without this, one failure would be handed to each later call; now the next call tries
        // again.
        ready = null;
        log(`[import] 临时目录不可用：${briefError(error)}`);
        throw error;
      });
    return ready;
  }

  async function stage(format: StagedImport['format'], id: string): Promise<StagedImport> {
    // No `await` may come between this check and the increment below, or parallel calls could all
    // pass it. With 5 staged and 3 being written, the next call is refused.
    if (staged.size + stagingCount >= MAX_STAGED) {
      throw new Error('BUSY: 待上传的会话太多，请稍后再试');
    }
    const startEra = era;
    stagingCount += 1;
    try {
      const copy = await writeCopy(format, id);
      // If staging began in era 0 and `discardAll` ran meanwhile, era is 1 here. That call
      // couldn't see this copy, as it wasn't in the map yet.
      if (era !== startEra) {
        // Nobody is left to whom it belongs.
        await remove(copy.path);
        throw expired();
      }
      const token = randomUUID();
      const { redactHits, ...file } = copy;
      // `unref` keeps a waiting copy from holding the process open.
      const expiry = setTimeout(() => void drop(token), TTL_MS).unref();
      staged.set(token, { ...file, expiry });
      const { byteSize, sha256, originalSessionId } = file;
      // The path stays behind in the map; the caller gets the token in its place.
      return { token, byteSize, sha256, originalSessionId, redactHits, format };
    } finally {
      // Runs after the entry is in the map, with no pause between, so the sum that the limit
      // checks never dips too low.
      stagingCount -= 1;
    }
  }

  async function writeCopy(format: StagedImport['format'], id: string) {
    const folder = await stagingFolder();
    const { method } = KIND[format];
    const startedAt = performance.now();
    const answer = await helperRequest(method, { id, out_dir: folder }).catch((error) => {
      log(`[import] ${method} 失败：${briefError(error)}，用时 ${since(startedAt)}ms`);
      throw error;
    });

    // An answer that isn't a record becomes an empty one and fails at the next line.
    const { path: file, byte_size, sha256, ...more } = isRecord(answer) ? answer : {};
    if (typeof file !== 'string') throw broken();
    // True just for a direct child of the folder. For folder /d, '/d/copy1' passes, while
    // '/d/x/copy1' is compared with '/d/copy1' and fails.
    const isOurs = file === path.join(folder, path.basename(file));
    // `lstat` doesn't follow a link, so a link in the folder is not taken for a file.
    const stats = isOurs ? await lstat(file).catch(() => null) : null;
    const isWhole =
      stats?.isFile() === true &&
      stats.size === byte_size &&
      stats.size > 0 &&
      stats.size <= MAX_BYTES &&
      (format !== 'cshare' || more.format === 'cshare');
    if (!isWhole || typeof sha256 !== 'string' || !/^[0-9a-f]{64}$/.test(sha256)) {
      // A path elsewhere is left alone: deleting whatever the program names could hit a file of
      // the user's.
      if (isOurs) await remove(file);
      log(`[import] ${method} 结果不完整，已丢弃`);
      throw broken();
    }

    log(`[import] ${method} 完成：${stats.size} 字节，用时 ${since(startedAt)}ms`);
    const { original_session_id: originalId, redact_hits: hits } = more;
    // Size, path and digest had to be right, but these two details are optional: a missing id
    // becomes '', a missing or negative count 0.
    return {
      format,
      path: file,
      byteSize: stats.size,
      sha256,
      originalSessionId: typeof originalId === 'string' ? originalId : '',
      redactHits: typeof hits === 'number' && hits >= 0 ? hits : 0,
    };
  }

  async function upload(
    token: string,
    file: StagedFile,
    request: CreateSessionImportRequest,
    { signal }: AbortController,
  ): Promise<ImportUploadResult> {
    const createdAt = performance.now();
    const created = await createImport(request);
    if (!created.ok) {
      const { httpStatus } = created.failure;
      const ms = since(createdAt);
      log(`[import] CreateSessionImport 失败：HTTP ${httpStatus}，用时 ${ms}ms`);
      return created;
    }
    const { import_id: importId, upload_url: url } = created.data;
    if (typeof importId !== 'string' || typeof url !== 'string') {
      return { ok: false, failure: { httpStatus: 500 } };
    }
    // Dropped while the service was answering. The import exists there already, so its id is
    // returned, with status 0 for the bytes.
    if (signal.aborted) return { ok: true, status: 0, importId };

    const { contentType } = KIND[file.format];
    const size = file.byteSize;
    const startedAt = performance.now();
    const put = { url, contentType, size, signal, timeoutMs: UPLOAD_TOTAL_MS };
    const status = await putFile(file.path, put, limits);
    const outcome = status >= 200 && status < 300 ? '完成' : '失败';
    log(`[import] 上传${outcome}：HTTP ${status}，${size} 字节，用时 ${since(startedAt)}ms`);
    // `ok` says that the import was created; whether the bytes arrived is for `status` to tell.
    return { ok: true, status, importId };
  }

  /** The call has limits of its own, but the sign-in that it waits for has none. */
  async function createImport(request: CreateSessionImportRequest) {
    // The race only stops the waiting. The call itself goes on, and an answer after 30 seconds is
    // ignored.
    const answer = await Promise.race([
      kelvanePost('session.CreateSessionImport', request),
      sleep(CREATE_TIMEOUT_MS, null, { ref: false }),
    ]);
    // The timer yields null, so anything truthy came from the service.
    if (answer) return answer;
    const seconds = CREATE_TIMEOUT_MS / 1000;
    log(`[import] CreateSessionImport 超过 ${seconds} 秒没有结果，按网络错误处理`);
    return { ok: false, failure: { httpStatus: 0 } } as const;
  }

  async function drop(token: string): Promise<void> {
    const file = staged.get(token);
    if (!file) return;
    // Leaves the map before anything is awaited, so a second `drop` of the same token finds
    // nothing. That happens when a copy is discarded during its upload, whose own `finally` drops
    // it again.
    staged.delete(token);
    clearTimeout(file.expiry);
    file.upload?.abort();
    await remove(file.path);
  }

  return {
    prepare: (id) => stage('claude_jsonl', id),
    pack: (id) => stage('cshare', id),

    async upload(token, fallbackOriginalId, projectId) {
      const file = staged.get(token);
      if (!file || file.upload) throw expired();
      // Otherwise a copy sent in its 29th minute would be dropped, and its transfer aborted, a
      // minute later.
      clearTimeout(file.expiry);
      file.upload = new AbortController();
      try {
        const request = importRequest(file, fallbackOriginalId, projectId);
        // The `await` is needed: without it `finally` would run at once, abort the transfer and
        // delete the file under it.
        return await upload(token, file, request, file.upload);
      } finally {
        // Success or failure, a token is good for one attempt.
        await drop(token);
      }
    },

    discard: (token) => void drop(token),
    async discardAll() {
      // Raised first, so a copy that arrives during the removals already counts as too late.
      // Copies still being written are not waited for; `stage` removes them.
      era += 1;
      await Promise.all([...staged.keys()].map(drop));
    },
    sweep() {
      // Stored before returning, so a staging that follows at once can wait for it. Run later, it
      // would delete staged copies too.
      sweeping = removeContents(dir);
      return sweeping;
    },
  };
}

function importRequest(
  { format, byteSize, sha256, originalSessionId }: StagedFile,
  fallbackOriginalId: string | undefined,
  projectId: string | undefined,
): CreateSessionImportRequest {
  // Spreading an undefined or empty id adds no field, so the request leaves it out altogether.
  const common = { byte_size: byteSize, sha256, ...(projectId && { project_id: projectId }) };
  if (format === 'cshare') return { format, ...common };
  // The id that the program found goes first; '' means that it found none, and then the caller's
  // is used.
  const originalId = originalSessionId || fallbackOriginalId;
  return {
    format,
    source: 'claude_code_local',
    ...common,
    ...(originalId && { original_session_id: originalId }),
  };
}

async function removeContents(folder: string): Promise<void> {
  // On the first run there may be no folder yet, which counts as empty.
  const names = await readdir(folder).catch(() => []);
  await Promise.all(names.map((name) => remove(path.join(folder, name))));
}

/** What can't be removed now goes at the next start. */
async function remove(file: string): Promise<void> {
  await rm(file, { recursive: true, force: true }).catch(() => {});
}

function since(startedAt: number): number {
  return Math.round(performance.now() - startedAt);
}
