import type { Attachment } from '@qd/contracts/events.ts';
import type { FilesPort } from '@qd/core/platform/ports.ts';

export interface UploadOptions {
  /** Called just before the file is copied into the project's folder. */
  onCopying?: () => void;
  /** How many bytes the message may still take, at the moment of the copy. */
  copyRoom?: () => number;
}

/** Brings a file to its session. `onProgress` gets fractions from 0 to 1. */
export type UploadFile = (
  file: File,
  onProgress?: (ratio: number) => void,
  signal?: AbortSignal,
  options?: UploadOptions,
) => Promise<Attachment>;

/** What a composer may attach, as its page knows it. */
export interface AttachmentSettings {
  images: boolean;
  imagesReason?: string;
  /** Absent counts as allowed. */
  files?: boolean;
  filesReason?: string;
  /** Files stay where they are on this computer, and the message names them. */
  localRef?: boolean;
  /** Absent before the session exists: files are then handed over as they are. */
  upload?: UploadFile;
  screenshot?: FilesPort['captureScreen'];
}
