import type { Attachment } from '@qd/contracts/events.ts';
import type { AttachmentView } from '../../timeline/rows.ts';

export function toAttachmentView(attachment: Attachment): AttachmentView {
  return {
    id: attachment.ref ?? '',
    kind: attachment.kind,
    name: attachment.name,
    size: attachment.size,
    contentType: attachment.content_type || undefined,
    derivedFrom: attachment.derived_from || undefined,
    annotations: attachment.annotations,
    previewUrl: attachment.previewUrl || undefined,
  };
}

/** Back to the service's form. The local copy of a picture stays here. */
export function attachmentToWire(attachment: AttachmentView): Attachment {
  return {
    ref: attachment.id,
    kind: attachment.kind,
    name: attachment.name,
    size: attachment.size,
    content_type: attachment.contentType,
    derived_from: attachment.derivedFrom,
    annotations: attachment.annotations,
  };
}
