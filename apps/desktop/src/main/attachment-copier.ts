import type { AttachmentCopier, HelperUserDeps } from './local-services.ts';

/** In this build no session runs on this computer, so there is no folder to copy to. */
export function createAttachmentCopier(_deps: HelperUserDeps): AttachmentCopier {
  return { copy: async () => ({ ok: false, reason: 'not_here' }), cancel() {}, cancelAll() {} };
}
