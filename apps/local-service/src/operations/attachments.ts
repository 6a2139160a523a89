/*
 * Reads a message's attachments from untyped parameters and copies only the known fields. Each
 * record is parsed first, then attachmentFault checks the list as a whole for number and size, and
 * the first limit exceeded becomes the reason of the error. Sizes come from the records' own
 * `size` field, and a record without one counts as 0 bytes.
 */
import type { Attachment } from '@qd/contracts/events.ts';
import { ServiceError, type Params } from '../operation.ts';
import { readInteger, readText } from '../params.ts';

const MAX_ATTACHMENTS = 10;
const MEGABYTE = 1024 * 1024;
const MAX_IMAGE_BYTES = 5 * MEGABYTE;
const MAX_FILE_BYTES = 25 * MEGABYTE;
const MAX_TOTAL_BYTES = 100 * MEGABYTE;

const TEXT_FIELDS = ['kind', 'ref', 'name', 'content_type', 'derived_from'] as const;
const NOTE_TEXT_FIELDS = ['url', 'selector', 'label', 'snippet', 'text'] as const;

/** What comes with a message, by the fields that are known: all of it is kept and sent to others. */
export function readAttachments(params: Params): Attachment[] {
  const attachments = readRecords(params, 'attachments').map(readAttachment);
  const reason = attachmentFault(attachments);
  if (reason) throw new ServiceError('INVALID_ARGUMENT', undefined, { reason });
  return attachments;
}

function readAttachment(record: Params): Attachment {
  const size = readInteger(record, 'size');
  const notes = readRecords(record, 'annotations').map(readNote);
  return {
    ...readTexts(record, TEXT_FIELDS),
    ...(size !== undefined && { size }),
    ...(notes.length > 0 && { annotations: notes }),
  };
}

/** A note that the user left on a page's preview. */
function readNote(record: Params): object {
  const { pos } = record;
  // A position that isn't a full box is dropped and the note is kept. boxOf copies just the four
  // numbers, so further keys of `pos` don't get through.
  return { ...readTexts(record, NOTE_TEXT_FIELDS), ...(isBox(pos) && { pos: boxOf(pos) }) };
}

interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

function isBox(value: unknown): value is Box {
  const { x, y, w, h } = (value ?? {}) as Partial<Box>;
  // Number.isFinite doesn't convert, so a missing side, NaN or the string '10' fails.
  return [x, y, w, h].every(Number.isFinite);
}

function boxOf({ x, y, w, h }: Box): Box {
  return { x, y, w, h };
}

function readTexts<Name extends string>(record: Params, names: readonly Name[]) {
  return Object.fromEntries(
    names.flatMap((name) => {
      const text = readText(record, name);
      return text === undefined ? [] : [[name, text]];
    }),
  ) as Partial<Record<Name, string>>;
}

function readRecords(params: Params, name: string): Params[] {
  // A missing or null list reads as empty; a list with even one item that isn't an object is
  // refused.
  const list = params[name] ?? [];
  if (Array.isArray(list) && list.every((item) => typeof item === 'object' && item !== null)) {
    return list as Params[];
  }
  throw new ServiceError('INVALID_ARGUMENT', undefined, { reason: 'not_a_list' });
}

/** The reason by which clients explain the refusal. */
function attachmentFault(attachments: readonly Attachment[]): string | undefined {
  if (attachments.length > MAX_ATTACHMENTS) return 'too_many_attachments';
  // The limit itself is still allowed: an image of exactly 5 MB passes, one byte more doesn't.
  // Every other kind, or none, gets the 25 MB limit.
  const isTooLarge = attachments.some(
    ({ kind, size = 0 }) => size > (kind === 'image' ? MAX_IMAGE_BYTES : MAX_FILE_BYTES),
  );
  if (isTooLarge) return 'attachment_too_large';
  // Five files of 25 MB pass one by one, but their 125 MB together exceed the total of 100 MB.
  const total = attachments.reduce((sum, { size = 0 }) => sum + size, 0);
  return total > MAX_TOTAL_BYTES ? 'attachments_too_large' : undefined;
}
