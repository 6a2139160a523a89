import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { attachmentAddress, isSessionAttachment } from '#panel/attachment-preview/index.ts';
import type { SignUrl } from '../../timeline/index.ts';

/** How to find a picture at the service. Undefined for one that can't be had. */
export function useImageSigner(sessionId: string | undefined, ref: string): SignUrl | undefined {
  const { api } = useAppServices();
  return useMemo(() => {
    if (isSessionAttachment(ref) && !sessionId) return undefined;
    return () => attachmentAddress(api, sessionId, ref);
  }, [api, sessionId, ref]);
}
