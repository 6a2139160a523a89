import type { Attachment } from '@qd/contracts/events.ts';
import type { AttachmentKind } from '../attachmentLimits.ts';

/**
 * A file that the user has added and not sent.
 *
 *   converting → uploading → done
 *        ↕           ↕
 *         └─ failed ─┘
 */
export interface PendingAttachment {
  readonly id: number;
  /** After its conversion, the JPEG. */
  readonly file: File;
  readonly kind: AttachmentKind;
  readonly status: 'converting' | 'uploading' | 'done' | 'failed';
  /** Of its thumbnail; empty until that is there. */
  readonly previewUrl: string;
  /** Why it failed. */
  readonly error?: string;
  /** Set once it is uploaded. */
  readonly attachment?: Attachment;
  /** It goes, or went, into the project's folder. Only then does a local file count by its size. */
  readonly isCopied?: boolean;
  /** The picked picture, until it is converted. */
  readonly source?: File;
  /** The picked picture's format, such as HEIC. */
  readonly convertedFrom?: string;
}
