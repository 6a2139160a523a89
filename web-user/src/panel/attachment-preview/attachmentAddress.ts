import type { AppServices } from '#app/appServices.ts';
import { safeUrl } from '#kit/page/safeUrl.ts';

/** Whether the service finds the file by its session, as it does with all that is attached here. */
export function isSessionAttachment(ref: string): boolean {
  return ref.startsWith('att_');
}

/** Asks where a file of a message can be fetched. The address is good for a while. */
export async function attachmentAddress(
  api: AppServices['api'],
  sessionId: string | undefined,
  ref: string,
): Promise<string> {
  const answer = isSessionAttachment(ref)
    ? api.call('session.GetAttachmentURL', {
        session_id: sessionId ?? '',
        attachment_id: ref,
      })
    : api.call('upload.GetDownloadURL', { upload_id: ref });
  const url = safeUrl((await answer).url);
  if (!url) throw new Error('no address');
  return url;
}
