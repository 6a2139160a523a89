import { failureToError } from '@qd/core/api/errors.ts';
import type { LocalImportPort, LocalSession } from '@qd/core/platform/localImport.ts';
import { harnessDisplayName } from '#kit/ui/index.ts';
import { followImport, type FollowOptions } from '../followImport.ts';
import {
  failedImport,
  outcomeOfError,
  outcomeOfRecord,
  type ImportOutcome,
  type ImportWording,
} from '../outcome.ts';
import { localReasons, outcomeTexts } from '../outcomeTexts.ts';
import { localTexts as texts } from './localTexts.ts';

/** How a session gets from this computer to the service. */
export type LocalImportIO = Required<Pick<LocalImportPort, 'prepare' | 'upload' | 'discard'>> &
  Pick<LocalImportPort, 'pack'>;

/** Nothing where this version of the app can only list sessions. */
export function localImportIO({
  prepare,
  upload,
  discard,
  pack,
}: LocalImportPort): LocalImportIO | undefined {
  return prepare && upload && discard && { prepare, upload, discard, ...(pack && { pack }) };
}

export interface ImportSessionOptions extends FollowOptions {
  io: LocalImportIO;
  /** For the message when it is used up. */
  dailyLimit?: number;
  /** Without it the session becomes a chat of its own. */
  projectId?: string;
}

const POLL_TIMEOUT_MS = 600_000;
// What the host and the local program say is meant for the user already.
const WORDING: ImportWording = { reasons: localReasons, unexpected: { zh: '{msg}', en: '{msg}' } };

/** Makes a new chat of a session that another tool has left on this computer. Never fails. */
export async function importSession(
  session: LocalSession,
  { projectId, ...options }: ImportSessionOptions,
): Promise<ImportOutcome> {
  const outcome = await importOne(session, { ...options, ...(projectId && { projectId }) });
  const isRefused = !outcome.ok && outcome.reason === 'project_not_on_cloud';
  // The project is on this computer alone. The session still can go without it.
  return isRefused && projectId && !options.signal?.aborted ? importOne(session, options) : outcome;
}

async function importOne(
  { id, source, originalSessionId }: LocalSession,
  { io, dailyLimit, projectId, timeoutMs = POLL_TIMEOUT_MS, ...following }: ImportSessionOptions,
): Promise<ImportOutcome> {
  const stage = source === 'codex' ? io.pack : io.prepare;
  if (!stage) return failedImport(texts.unsupportedSource, { source: harnessDisplayName(source) });
  try {
    const staged = await stage(id);
    if (following.signal?.aborted) {
      io.discard(staged.token).catch(() => {
        // The host drops it by itself after a while.
      });
      return failedImport(outcomeTexts.canceled);
    }

    // From here on the host sees to it that the staged copy goes.
    const upload = await io.upload(staged.token, {
      originalSessionId: staged.originalSessionId || originalSessionId,
      ...(projectId && { projectId }),
    });
    if (!upload.ok) throw failureToError(upload.failure);
    const { status, importId } = upload;
    if (status === 0) return failedImport(texts.uploadLost);
    if (status < 200 || status > 299) return failedImport(texts.uploadFailed, { status });

    const end = await followImport(importId, { ...following, timeoutMs });
    if (end === 'left') return failedImport(outcomeTexts.left);
    if (end === 'late') return failedImport(outcomeTexts.tooLong, { n: timeoutMs / 60_000 });
    return outcomeOfRecord(end, WORDING);
  } catch (error) {
    const isHostDown = error instanceof Error && 'hostDown' in error && error.hostDown === true;
    return {
      ...outcomeOfError(error, WORDING, dailyLimit),
      ...(isHostDown && { hostDown: true }),
    };
  }
}
