import type { Attachment } from '@qd/contracts/events.ts';
import type { AttachmentCreate, AttachmentUpload } from '@qd/contracts/upload.ts';
import { failureToError, NetworkError, ZhEnError } from '@qd/core/api/errors.ts';
import type { UploadResult } from '@qd/core/ipc/records.ts';
import type { FilesPort } from '@qd/core/platform/ports.ts';
import { HttpAbortError } from '@qd/core/runtime.ts';
import { formatPair } from '@qd/core/text.ts';
import type { AppServices } from '#app/appServices.ts';
import { attachmentKind, IMAGE_MAX_BYTES } from '../attachmentLimits.ts';
import type { UploadOptions } from '../attachmentSettings.ts';
import { attachLocalFile } from './attachLocalFile.ts';
import { putToUploadUrl } from './putToUploadUrl.ts';
import { unlessAborted } from './unlessAborted.ts';
import { uploadTexts as texts } from './uploadTexts.ts';

export interface UploadTarget {
  api: AppServices['api'];
  /** What the app around the page can do with files. */
  files?: FilesPort;
  sessionId: string;
  /** The session runs on this computer, and its agent reads files where they lie. */
  localRef?: boolean;
}

/** Where a file goes, as the service answers. The desktop host keeps the address to itself. */
interface SentFile {
  place: Partial<AttachmentUpload>;
  /** Of the file's own transfer, 0 without an answer. */
  status: number;
}

const BYTES = 'application/octet-stream';

/**
 * Makes a file an attachment of a session:
 *
 *   runs here, no picture ──→ named, or copied into the project's folder
 *   has a path ─────────────→ sent by the desktop app
 *   small picture in memory → sent by the desktop app
 *   all else ───────────────→ sent by the page
 *
 * Fails with a text for the user, or with `HttpAbortError` when cancelled.
 */
export async function uploadAttachment(
  target: UploadTarget,
  file: File,
  options: UploadOptions = {},
): Promise<Attachment> {
  const { files, localRef, sessionId } = target;
  if (options.signal?.aborted) throw new HttpAbortError();

  const kind = attachmentKind(file);
  if (localRef && kind !== 'image' && files?.localRef) {
    return attachLocalFile({ files, sessionId }, file, options);
  }
  const { name, size, type } = file;
  const create: AttachmentCreate = {
    session_id: sessionId,
    kind,
    ...(kind === 'image' && { content_type: type }),
    size,
    name,
  };
  const { place, status } = await unlessAborted(
    sendFile(target, { file, create, options }),
    options.signal,
  );
  if (status === 0) throw new ZhEnError(texts.offline, { cause: new NetworkError() });
  if (status < 200 || status > 299) throw new ZhEnError(formatPair(texts.refused, { status }));
  return {
    kind: place.kind ?? kind,
    ref: place.attachment_id,
    name,
    size,
    content_type: place.content_type || type || BYTES,
  };
}

interface Sending {
  file: File;
  create: AttachmentCreate;
  options: UploadOptions;
}

async function sendFile({ api, files }: UploadTarget, sending: Sending): Promise<SentFile> {
  const answer = await sendByHost(files, sending);
  if (answer?.ok) {
    return { place: answer.upload, status: answer.status };
  }
  if (answer) throw failureToError(answer.failure);
  return sendByPage(api, sending);
}

/** Undefined for a file that the host has no way to get. */
async function sendByHost(
  { pathOf, uploadLocal, uploadBytes }: FilesPort = {},
  { file, create, options: { onProgress, signal } }: Sending,
): Promise<UploadResult | undefined> {
  const path = uploadLocal && (await unlessAborted(pathOf?.(file), signal));
  if (uploadLocal && path) return uploadLocal({ path, create }, onProgress, signal);

  const { kind, size } = create;
  if (!uploadBytes || kind !== 'image' || size === 0 || size > IMAGE_MAX_BYTES) return undefined;
  const data = await unlessAborted(file.bytes(), signal);
  return uploadBytes({ data, create }, onProgress, signal);
}

async function sendByPage(
  api: UploadTarget['api'],
  { file, create, options: { onProgress, signal } }: Sending,
): Promise<SentFile> {
  const place = await unlessAborted(api.call('session.CreateAttachmentUpload', create), signal);
  const contentType = place.content_type || file.type || BYTES;
  const { upload_url: url } = place;
  return { place, status: await putToUploadUrl({ url, contentType, file, onProgress, signal }) };
}
