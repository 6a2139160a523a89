/*
 * Sorts what was sent with a message into pictures, files and notes, and draws a labelled group of
 * chips for each kind that is present. A click on a picture stores its attachment in state, which
 * brings up one enlarged view shared by the pictures; closing clears the state. Previews of files
 * are left to the callback from outside.
 */
import type { AttachmentView } from '@qd/core/timeline/rows.ts';
import { useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { attachmentAnnotations } from '#panel/preview/model/index.ts';
import { AnnotationsChip } from '../annotations/AnnotationsChip.tsx';
import { FileAttachmentChip, type OpenFilePreview } from './FileAttachmentChip.tsx';
import { ImageAttachmentChip } from './ImageAttachmentChip.tsx';
import './sent.css';
import { sentTexts as texts } from './sentTexts.ts';
import { SentImageLightbox } from './SentImageLightbox.tsx';

export interface MessageAttachmentsProps {
  /** Absent while the message has no session yet. */
  sessionId?: string;
  attachments: readonly AttachmentView[];
  onPreview?: OpenFilePreview;
}

/** What was sent with a message. */
export function MessageAttachments({ sessionId, attachments, onPreview }: MessageAttachmentsProps) {
  const t = useT();
  const [opened, setOpened] = useState<AttachmentView>();
  const { images, files, notes } = groupsOf(attachments);
  // With nothing to draw, not even the wrapper is rendered. An attachment of kind upload alone
  // leads here.
  if (images.length + files.length + notes.length === 0) return null;

  return (
    <div className="at-sent">
      {images.length > 0 && (
        <div role="group" aria-label={t(texts.images)}>
          {images.map((image) => (
            <ImageAttachmentChip
              key={image.id}
              sessionId={sessionId}
              attachment={image}
              onOpen={() => setOpened(image)}
            />
          ))}
        </div>
      )}
      {files.length > 0 && (
        <div role="group" aria-label={t(texts.files)}>
          {files.map((file) => (
            <FileAttachmentChip
              key={file.id}
              sessionId={sessionId}
              attachment={file}
              onPreview={onPreview}
            />
          ))}
        </div>
      )}
      {notes.length > 0 && (
        <div role="group" aria-label={t(texts.notes)}>
          <AnnotationsChip notes={notes} />
        </div>
      )}
      {opened && (
        <SentImageLightbox
          sessionId={sessionId}
          attachment={opened}
          onClose={() => setOpened(undefined)}
        />
      )}
    </div>
  );
}

/** Kinds that are drawn elsewhere in the transcript, or not at all. */
const NO_CHIP = ['image', 'file', 'upload', 'annotations'];

function groupsOf(attachments: readonly AttachmentView[]) {
  // A picture that was made from a file beside it, such as the overview of a video, adds nothing.
  const sources = new Set(attachments.filter(({ kind }) => kind !== 'image').map(({ id }) => id));
  // With a video att_v and a picture derived from it, att_v is among the sources and the picture
  // is left out. A picture derived from another picture stays, since pictures aren't sources, and
  // so does one whose source isn't in this message. An attachment without a kind counts as a file.
  return {
    images: attachments.filter(
      ({ kind, derivedFrom }) => kind === 'image' && !(derivedFrom && sources.has(derivedFrom)),
    ),
    files: attachments.filter(({ kind = '' }) => !NO_CHIP.includes(kind)),
    notes: attachments.flatMap(attachmentAnnotations),
  };
}
