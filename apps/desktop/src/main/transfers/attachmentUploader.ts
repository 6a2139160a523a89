/*
 * Takes an attachment, as a path or as bytes, through one sequence: check the source, wait for a
 * place, ask the service for a record and an address, then send the bytes there. Both entry points
 * share `run`, which keeps a controller per id so that an upload can be cancelled at each stage.
 * They differ in the `Send` that `open` gives back. Failures of the service and of the transfer
 * come back as results, while a duplicate id or a file that isn't granted throws.
 */
import type { AttachmentCreate } from '@qd/contracts/upload.ts';
import type { UploadResult } from '@qd/core/ipc/records.ts';
import { mainCommon, tr } from '../i18n.ts';
import type { AttachmentUploader, LocalDeps } from '../localServices.ts';
import { createPlaces } from './places.ts';
import { followProgress } from './progress.ts';
import { putBytes, type Put } from './putBytes.ts';
import { putFile, putLimits } from './putFile.ts';
import { cutBytes } from './readFile.ts';

const MAX_ACTIVE = 8;
/**
 * The type for when neither the service nor the caller names one.
 */
const BYTES = 'application/octet-stream';

/** Sends what an attachment holds, and gives the HTTP status. */
type Send = (put: Omit<Put, 'chunks'>) => Promise<number>;

/**
 * Sends attachments to the service's store. The page names a file that the user has shown to the app,
 * never an address: the host asks the service for it, and keeps it.
 */
export function createAttachmentUploader(deps: LocalDeps): AttachmentUploader {
  const { emit, grants, kelvanePost } = deps;
  const limits = putLimits(deps);
  const running = new Map<string, AbortController>();
  // One set of places for files and bytes together, so the limit holds for their sum.
  const inPlace = createPlaces(MAX_ACTIVE);

  /** `open` fails for what may not be sent. */
  async function run(
    id: string,
    create: AttachmentCreate,
    open: () => Promise<Send>,
  ): Promise<UploadResult> {
    // A second entry would replace the first one's controller, and whichever ended first would
    // delete the other's.
    if (running.has(id)) throw new Error('上传 id 重复');
    const controller = new AbortController();
    running.set(id, controller);
    const { signal } = controller;
    try {
      // Runs before a place is taken, so a refused file fails at once even when eight uploads are
      // under way.
      const send = await open();
      const result = await inPlace(signal, () => upload(id, create, send, signal));
      return result ?? { ok: false, failure: { httpStatus: 0 } };
    } finally {
      running.delete(id);
    }
  }

  async function upload(
    id: string,
    create: AttachmentCreate,
    send: Send,
    signal: AbortSignal,
  ): Promise<UploadResult> {
    const created = await kelvanePost('session.CreateAttachmentUpload', create);
    if (!created.ok) return created;
    // Splits the address off, so that what goes back to the page can't contain it.
    const { upload_url: url, ...record } = created.data;
    // `||` also passes over an empty string, not just a missing type.
    const contentType = record.content_type || create.content_type || BYTES;
    const answer = { ...record, content_type: contentType };
    // Cancelled while the service was answering: the record exists by now, so the caller still
    // gets it, with status 0 for the bytes that weren't sent.
    if (signal.aborted) return { ok: true, status: 0, upload: answer };
    if (!url) return { ok: false, failure: { httpStatus: 500 } };

    const { size } = create;
    const tell = (ratio: number): void => emit('files:uploadProgress', { id, ratio });
    const onSent = followProgress(size, tell);
    const status = await send({ url, contentType, size, signal, onSent });
    // `followProgress` stops at 0.99, even when 3 of 3 bytes are written, so the final 1 comes
    // from here, once the store has accepted them. An empty attachment gets no such event.
    if (status >= 200 && status < 300 && size > 0) tell(1);
    return { ok: true, status, upload: answer };
  }

  return {
    upload: ({ id, path, create }) =>
      run(id, create, async () => {
        const real = await grants.granted(path);
        if (real === null) throw new Error(tr(mainCommon.fileNotGranted));
        // Sends from the real path that the grant check gave, not from the path that the page
        // named.
        return (put) => putFile(real, put, limits);
      }),
    uploadBytes: ({ id, data, create }) =>
      run(id, create, async () => (put) => putBytes({ ...put, chunks: cutBytes(data) }, limits)),
    cancel: (id) => running.get(id)?.abort(),
    // Only aborts. Each entry leaves the map in the `finally` of its own `run`.
    cancelAll() {
      for (const controller of running.values()) controller.abort();
    },
  };
}
