import { ErrorCodeMeta } from '@qd/contracts/common.ts';
import type { UploadResult } from '@qd/core/ipc/records.ts';
import type { AttachmentUploader, LocalDeps } from './local-services.ts';

/** This build uploads nothing, and says so as the service refuses what it doesn't offer. */
export function createAttachmentUploader(_deps: LocalDeps): AttachmentUploader {
  return { upload: refuse, uploadBytes: refuse, cancel() {}, cancelAll() {} };
}

async function refuse(): Promise<UploadResult> {
  const { http, hint } = ErrorCodeMeta.NOT_IMPLEMENTED;
  const body = { code: 'NOT_IMPLEMENTED', message: hint };
  return { ok: false, failure: { httpStatus: http, body } };
}
