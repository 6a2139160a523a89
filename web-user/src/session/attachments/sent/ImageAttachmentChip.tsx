/*
 * Draws a picture of a message as a button with a thumbnail, its name, and its size or a failure
 * text. The address starts from the preview the attachment brings, if there is one, and an image
 * that fails to load asks for a new one. Without an address the button is disabled and shows a
 * spinner or a warning.
 */
import type { AttachmentView } from '@qd/core/timeline/rows.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { formatFileSize, Icon } from '#kit/ui/index.ts';
import { useSignedUrl } from '../../timeline/index.ts';
import '../tray/tray.css';
import { sentTexts as texts } from './sentTexts.ts';
import { useImageSigner } from './useImageSigner.ts';

export interface ImageAttachmentChipProps {
  sessionId: string | undefined;
  attachment: AttachmentView;
  onOpen: () => void;
}

/** A picture of a message, which opens in the whole window. */
export function ImageAttachmentChip({ sessionId, attachment, onOpen }: ImageAttachmentChipProps) {
  const t = useT();
  // The general word replaces a missing name but not an empty one.
  const { id, name = t(commonWords.image), size, previewUrl } = attachment;
  // The signer is undefined for a session's picture while there is no session; the test of such a
  // picture expects the failure text.
  const { url, hasFailed, renew } = useSignedUrl(id, useImageSigner(sessionId, id), previewUrl);
  const note = hasFailed ? t(texts.imageFailed) : formatFileSize(size);
  return (
    <button
      type="button"
      className="at"
      aria-label={[t(texts.previewImage, { name }), note].filter(Boolean).join(' · ')}
      disabled={url === undefined}
      onClick={onOpen}
    >
      <span className="at-th">
        {url === undefined ? (
          <Icon name={hasFailed ? 'warnline' : 'spin'} />
        ) : (
          <img src={url} alt="" onError={renew} />
        )}
      </span>
      <span className="at-tx">
        <b className="cut">{name}</b>
        <small className="cut">{note}</small>
      </span>
    </button>
  );
}
