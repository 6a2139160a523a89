import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import type { UploadFile } from '../attachmentSettings.ts';
import { uploadAttachment } from './uploadAttachment.ts';

/** How a composer uploads to its session. Undefined while there is none. */
export function useAttachmentUpload(
  sessionId: string | undefined,
  localRef: boolean,
): UploadFile | undefined {
  const { api, platform } = useAppServices();
  const { files } = platform;
  return useMemo(() => {
    if (!sessionId) return undefined;
    const target = { api, files, sessionId, localRef };
    return (file, options) => uploadAttachment(target, file, options);
  }, [api, files, sessionId, localRef]);
}
