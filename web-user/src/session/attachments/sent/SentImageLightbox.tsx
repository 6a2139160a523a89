import type { AttachmentView } from '@qd/core/timeline/rows.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useSignedUrl } from '../../timeline/index.ts';
import { ImageLightbox } from './ImageLightbox.tsx';
import { useImageSigner } from './useImageSigner.ts';

export interface SentImageLightboxProps {
  sessionId: string | undefined;
  attachment: AttachmentView;
  onClose: () => void;
}

/** A picture that was sent. What its message shows may be a thumbnail, which gives way to the whole. */
export function SentImageLightbox({ sessionId, attachment, onClose }: SentImageLightboxProps) {
  const { id, name, previewUrl } = attachment;
  const sign = useImageSigner(sessionId, id);
  const { url: shownUrl } = useSignedUrl(id, sign, previewUrl);
  const { data: wholeUrl } = useAsyncData(async () => sign?.(), [sign]);
  const url = wholeUrl ?? shownUrl;
  return url ? <ImageLightbox url={url} name={name} onClose={onClose} /> : null;
}
