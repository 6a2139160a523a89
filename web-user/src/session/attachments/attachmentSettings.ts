import type { Attachment } from '@qd/contracts/events.ts';
import type { FilesPort } from '@qd/core/platform/ports.ts';
import { translate } from '#kit/text/language.ts';
import { attachmentTexts as texts } from './attachmentTexts.ts';
import type { Thumbnailer } from './thumbnails/createThumbnailer.ts';

export interface UploadOptions {
  /** Gets fractions from 0 to 1. */
  onProgress?: (ratio: number) => void;
  signal?: AbortSignal;
  /** Called just before the file is copied into the project's folder. */
  onCopying?: () => void;
  /** How many bytes the message may still take, at the moment of the copy. */
  copyRoom?: () => number;
}

/** Brings a file to its session. */
export type UploadFile = (file: File, options?: UploadOptions) => Promise<Attachment>;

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
  /** The page's own by default. */
  thumbnailer?: Pick<Thumbnailer, 'thumb'> & Partial<Thumbnailer>;
  screenshot?: FilesPort['captureScreen'];
}

/** What may be attached at this moment, and why not. */
export interface AttachmentPolicy {
  images: boolean;
  imagesReason: string;
  files: boolean;
  filesReason: string;
  localRef: boolean;
  /** Anything at all may be attached. */
  on: boolean;
}

export function attachmentPolicy(
  settings: AttachmentSettings | undefined,
  disabled = false,
): AttachmentPolicy {
  const isOpen = settings !== undefined && !disabled;
  const images = isOpen && settings.images;
  const files = isOpen && settings.files !== false;
  return {
    images,
    imagesReason: settings?.imagesReason || translate(texts.noImages),
    files,
    filesReason: settings?.filesReason || translate(texts.noFiles),
    localRef: settings?.localRef === true,
    on: images || files,
  };
}
