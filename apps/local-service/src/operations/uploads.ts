/*
 * Hands out addresses for uploading and downloading the files of a session's messages. The bytes
 * go through `Uploads`; here is only the table that ties each upload to a session, and through it
 * to a workspace. Creating an attachment announces the upload, records that tie and returns the
 * address to send the file to. Both download calls use the tie to decide whether the caller may
 * have an address.
 */
import { randomUUID } from 'node:crypto';
import { extension } from 'mime-types';
import type { Uploads } from '../http/uploads.ts';
import {
  owns,
  ServiceError,
  sessionOf,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { readInteger, readText, requireText } from '../params.ts';
import { defineTable, type ServiceState } from '../state.ts';

/** A file that belongs to a session's messages. */
interface Attachment {
  attachment_id: string;
  session_id: string;
  upload_id: string;
}

const attachments = defineTable<Attachment>('attachments');

const BYTES = 'application/octet-stream';

export const uploadHandlers = (uploads: Uploads) =>
  ({
    'session.CreateAttachmentUpload'(params, context) {
      const { session_id } = sessionOf(params, context).session;
      const content_type = readText(params, 'content_type') ?? BYTES;
      // An explicit kind wins; otherwise the content type decides, and a missing type counts as
      // plain bytes.
      const isImage = content_type.startsWith('image/');
      const kind = readText(params, 'kind') ?? (isImage ? 'image' : 'attached_file');
      // An empty name is replaced too. For `image/png` without a kind this gives `image.png`; a
      // type with no known extension ends in `.bin`.
      const name = readText(params, 'name') || `${kind}.${extension(content_type) || 'bin'}`;
      // The upload has to be announced first, since the attachment stores the id that this
      // returns.
      const upload_id = uploads.expect({ name, content_type, size: readSize(params, 'size') });
      const attachment_id = addAttachment(context.state, session_id, upload_id);
      const upload_url = uploads.addressOf(context.origin, upload_id);
      return { attachment_id, upload_url, kind, content_type };
    },

    'session.GetAttachmentURL'(params, context) {
      // Called for its check alone: it throws if the caller can't use the session named in the
      // request.
      sessionOf(params, context);
      const attachment = attachments(context.state).get(requireText(params, 'attachment_id'));
      // A fork refers to its parent's attachments, even when the parent is gone.
      const home = context.state.sessions.get(attachment?.session_id ?? '');
      // Ownership is judged by the session that the attachment was made in, which may differ from
      // the one in the request. An unknown attachment and one in a foreign workspace give the same
      // error.
      if (!attachment || !owns(context, home?.session.workspace_id)) {
        throw new ServiceError('NOT_FOUND');
      }
      return { url: uploads.addressOf(context.origin, attachment.upload_id) };
    },

    /** For files that messages name by their upload. */
    'upload.GetDownloadURL'(params, context) {
      const uploadId = requireText(params, 'upload_id');
      // The table is keyed by attachment id, so an upload has to be searched for. Several
      // attachments may share one upload, and a single one in a workspace of the caller is enough.
      const isOwn = [...attachments(context.state).values()].some(
        ({ upload_id, session_id }) =>
          upload_id === uploadId &&
          owns(context, context.state.sessions.get(session_id)?.session.workspace_id),
      );
      if (!isOwn) throw new ServiceError('NOT_FOUND');
      return { url: uploads.addressOf(context.origin, uploadId) };
    },
  }) satisfies OperationHandlers;

/**
 * Zero is a valid size, and undefined passes through as not declared; only a negative number is
 * refused.
 */
export function readSize(params: Params, name: string): number | undefined {
  const size = readInteger(params, name);
  if (size === undefined || size >= 0) return size;
  throw new ServiceError('INVALID_ARGUMENT', undefined, { field: name });
}

/** Lets a session's messages refer to an uploaded file; returns the id by which they do. */
export function addAttachment(state: ServiceState, session_id: string, upload_id: string): string {
  const attachment_id = `att_${randomUUID()}`;
  attachments(state).set(attachment_id, { attachment_id, session_id, upload_id });
  return attachment_id;
}
