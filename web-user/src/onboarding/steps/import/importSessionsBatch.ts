import type { LocalSession } from '@qd/core/platform/localImport.ts';
import type { AppServices } from '#app/appServices.ts';
import {
  importSession,
  matchLocalProjects,
  type LocalImportIO,
} from '#computer/session-import/local/index.ts';
import { notifyImported } from '#computer/session-import/index.ts';
import type { ImportPendingStore } from './pendingImports.ts';

export interface ImportBatchResult {
  /** Those that are in the service now. */
  ok: string[];
  failed: number;
  /** Why the first of them failed. */
  text?: string;
}

export interface ImportSessionsOptions {
  io: LocalImportIO;
  byId: ReadonlyMap<string, LocalSession>;
  onProgress: (done: number, total: number) => void;
  signal: AbortSignal;
  pending: ImportPendingStore;
}

type App = Pick<AppServices, 'api' | 'bus' | 'platform'>;

/**
 * Imports one session after the other. What is still to come is kept, so that a start after the app
 * was quit, or after its local program went away, can go on from there.
 */
export async function importSessionsBatch(
  { api: { call }, bus, platform }: App,
  ids: readonly string[],
  { io, byId, onProgress, signal, pending }: ImportSessionsOptions,
): Promise<ImportBatchResult> {
  const keepFrom = (position: number) =>
    pending.save(ids.slice(position).flatMap((id) => byId.get(id)?.originalSessionId || []));
  keepFrom(0);
  const projects = await matchLocalProjects(
    ids.map((id) => byId.get(id)?.cwd),
    {
      call,
      pathHashes: platform.localImport?.pathHashes,
      deviceId: platform.registeredDevice?.current(),
    },
  );

  const result: ImportBatchResult = { ok: [], failed: 0 };
  const chatIds: string[] = [];
  let isHostDown = false;
  for (const [position, id] of ids.entries()) {
    if (signal.aborted) break;
    if (position > 0) keepFrom(position);
    const session = byId.get(id);
    if (!session) {
      result.failed += 1;
      continue;
    }
    const projectId = projects.get(session.cwd ?? '');
    const outcome = await importSession(session, {
      io,
      call,
      signal,
      ...(projectId && { projectId }),
    });
    if (outcome.sessionId) chatIds.push(outcome.sessionId);
    if (outcome.ok || outcome.sessionId) {
      result.ok.push(id);
    } else {
      result.failed += 1;
      result.text ??= outcome.text;
      isHostDown = outcome.hostDown === true && !signal.aborted;
      if (outcome.quota || outcome.hostDown) {
        // None of the others would fare better.
        result.failed += ids.length - position - 1;
        if (isHostDown) keepFrom(position);
        break;
      }
    }
    onProgress(position + 1, ids.length);
  }
  if (!isHostDown) pending.clear();
  if (result.ok.length > 0) void notifyImported(bus, chatIds);
  return result;
}
