import type { AttachmentCreate } from '@qd/contracts/upload.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { attachmentTexts as texts } from './attachmentTexts.ts';

const MEGABYTE = 1024 * 1024;
export const IMAGE_MAX_BYTES = 5 * MEGABYTE;
export const FILE_MAX_BYTES = 25 * MEGABYTE;
/** Of all that one message uploads or copies. */
export const MESSAGE_MAX_BYTES = 100 * MEGABYTE;

export type AttachmentKind = NonNullable<AttachmentCreate['kind']>;

/** What agents can look at. All else reaches them as a file. */
export const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif'];

export function attachmentKind({ type }: Pick<File, 'type'>): AttachmentKind {
  return IMAGE_TYPES.includes(type) ? 'image' : 'attached_file';
}

/** Why the file can't be sent, by itself. */
export function sizeProblem(file: Pick<File, 'name' | 'type' | 'size'>): TextPair | undefined {
  const { name, size } = file;
  if (size === 0) return formatPair(texts.empty, { name });
  if (attachmentKind(file) === 'image') {
    return size > IMAGE_MAX_BYTES ? formatPair(texts.imageTooLarge, { name }) : undefined;
  }
  return size > FILE_MAX_BYTES ? formatPair(texts.fileTooLarge, { name }) : undefined;
}

/** Says that the message has no room for a file. */
export function noRoomText(name: string): TextPair {
  return formatPair(texts.messageTooLarge, { names: quoteName(name) });
}

export function quoteName(name: string): string {
  return `“${name}”`;
}
