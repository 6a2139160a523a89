import { abortable } from '@qd/core/abortable.ts';
import { eachInSlices, nextTask } from '../inSlices.ts';
import type { UploadFile } from '../readFolder.ts';
import { UnreadableFileError } from './chosenFileErrors.ts';
import type { FromPackWorker, ToPackWorker, UploadPiece } from './messages.ts';
import { splitTarPath } from './tar.ts';

/** Of every piece but the last. */
export const UPLOAD_CHUNK_BYTES = 16 * 1024 * 1024;
/** How many files the worker is told of at once: each takes some time to hand over. */
const BATCH = 200;

/**
 * Packs files for the upload, beside the page. Fails with `PathTooLongError` before it reads any of
 * them, and with `HttpAbortError` when cancelled.
 */
export async function packFiles(
  files: readonly UploadFile[],
  signal: AbortSignal,
): Promise<UploadPiece[]> {
  await eachInSlices(files, ({ path }) => void splitTarPath(path));

  const worker = new Worker(new URL('./pack.worker.ts', import.meta.url), {
    type: 'module',
    name: 'qd-pack',
  });
  try {
    const pieces = piecesFrom(worker);
    // It may fail before anybody waits for it.
    pieces.catch(() => undefined);
    const tell = (message: ToPackWorker) => worker.postMessage(message);
    for (let start = 0; start < files.length && !signal.aborted; start += BATCH) {
      tell({ t: 'files', files: files.slice(start, start + BATCH) });
      await nextTask();
    }
    tell({ t: 'pack', pieceBytes: UPLOAD_CHUNK_BYTES });
    return await abortable(pieces, signal);
  } finally {
    worker.terminate();
  }
}

function piecesFrom(worker: Worker): Promise<UploadPiece[]> {
  const pieces: UploadPiece[] = [];
  return new Promise((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<FromPackWorker>) => {
      if (data.t === 'piece') pieces.push(data.piece);
      else if (data.t === 'end') resolve(pieces);
      else if (data.t === 'unreadable') reject(new UnreadableFileError(data.path));
      else reject(data.error);
    };
    worker.onerror = ({ message }) => reject(new Error(message));
  });
}
