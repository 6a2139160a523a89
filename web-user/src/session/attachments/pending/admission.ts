import { MESSAGE_MAX_ATTACHMENTS } from '@qd/core/domain/attachments/attachments.ts';
import { translate } from '#kit/text/language.ts';
import { attachmentKind, MESSAGE_MAX_BYTES, quoteName, sizeProblem } from '../attachmentLimits.ts';
import type { AttachmentPolicy } from '../attachmentSettings.ts';
import { attachmentTexts as texts } from '../attachmentTexts.ts';
import { isConvertibleImage } from './conversion.ts';
import type { PendingAttachment } from './pendingAttachment.ts';

/** What a message's size depends on. */
type Sized = Pick<PendingAttachment, 'file' | 'kind' | 'isCopied'>;

export interface Admission<Item> {
  accepted: readonly Item[];
  /** Says what stays out, and why. */
  notice: string | null;
}

/** Which of the offered files join those that are there. */
export function admitAttachments(
  entries: readonly Sized[],
  files: readonly File[],
  policy: AttachmentPolicy,
): Admission<Sized> {
  const refusals: string[] = [];
  const welcome: Sized[] = [];
  for (const file of files) {
    const refusal = refusalOf(file, policy);
    if (refusal) refusals.push(refusal);
    else welcome.push({ file, kind: attachmentKind(file) });
  }
  const { accepted, notice } = fitAttachments(entries, welcome, policy);
  return { accepted, notice: joinNotices([...refusals, notice]) };
}

/** Takes what the message has room for, in its order. */
export function fitAttachments<Item extends Sized>(
  entries: readonly Sized[],
  offered: readonly Item[],
  policy: AttachmentPolicy,
): Admission<Item> {
  const accepted: Item[] = [];
  const tooMany: File[] = [];
  const tooLarge: File[] = [];
  let bytes = messageBytes(entries, policy);
  for (const item of offered) {
    const size = countedBytes(item, policy);
    if (entries.length + accepted.length >= MESSAGE_MAX_ATTACHMENTS) tooMany.push(item.file);
    else if (bytes + size > MESSAGE_MAX_BYTES) tooLarge.push(item.file);
    else {
      accepted.push(item);
      bytes += size;
    }
  }

  const max = MESSAGE_MAX_ATTACHMENTS;
  const notice = joinNotices([
    tooMany.length > 0 ? translate(texts.tooMany, { names: namesOf(tooMany), max }) : null,
    tooLarge.length > 0 ? translate(texts.messageTooLarge, { names: namesOf(tooLarge) }) : null,
  ]);
  return { accepted, notice };
}

/** What the attachments add to the message. Files that stay on this computer add nothing. */
export function messageBytes(
  entries: readonly Sized[],
  policy: Pick<AttachmentPolicy, 'localRef'>,
): number {
  return entries.reduce((sum, entry) => sum + countedBytes(entry, policy), 0);
}

/** For files that come while nothing may be attached. */
export function notAddedNotice(files: readonly File[], policy: AttachmentPolicy): string | null {
  const byReason = Map.groupBy(files, (file) =>
    file.type.startsWith('image/') || isConvertibleImage(file)
      ? policy.imagesReason
      : policy.filesReason,
  );
  return joinNotices(
    [...byReason].map(([why, refused]) =>
      translate(texts.notAddedAll, { names: namesOf(refused), why }),
    ),
  );
}

/**
 * Takes the folders out of what was dropped or pasted: the browser lists them as files, but can't read
 * them. Works only while the event is handled.
 */
export function withoutFolders(
  files: readonly File[],
  items: DataTransferItemList,
): { files: readonly File[]; notice: string | null } {
  const entries = [...items]
    .filter(({ kind }) => kind === 'file')
    .map((item) => item.webkitGetAsEntry());
  const { folders = [], others = [] } = Object.groupBy(files, (_, index) =>
    entries[index]?.isDirectory ? 'folders' : 'others',
  );
  if (folders.length === 0) return { files, notice: null };
  const reason = { names: namesOf(folders), why: translate(texts.noFolders) };
  return { files: others, notice: translate(texts.notAddedAll, reason) };
}

/** One line out of several texts; null without any. */
export function joinNotices(notices: readonly (string | null)[]): string | null {
  const said = notices.filter((notice) => notice !== null);
  const parts = said.map((text, at) => (at < said.length - 1 ? text.replace(/[。.]$/, '') : text));
  return parts.length > 0 ? parts.join(translate(texts.noticeSeparator)) : null;
}

function countedBytes(
  { file, kind, isCopied }: Sized,
  { localRef }: Pick<AttachmentPolicy, 'localRef'>,
): number {
  return localRef && kind === 'attached_file' && !isCopied ? 0 : file.size;
}

function refusalOf(file: File, policy: AttachmentPolicy): string | undefined {
  const { name } = file;
  const isImage = attachmentKind(file) === 'image';
  if (isImage && !policy.images) {
    return translate(texts.notAdded, { name, why: policy.imagesReason });
  }
  if (!isImage && !policy.files) {
    const couldConvert = policy.images && isConvertibleImage(file);
    const why = couldConvert ? translate(texts.convertFirst) : policy.filesReason;
    return translate(texts.notAdded, { name, why });
  }
  // A file that stays on this computer may be as large as it likes.
  if (!isImage && policy.localRef && file.size > 0) return undefined;
  const problem = sizeProblem(file);
  return problem && translate(problem);
}

function namesOf(files: readonly File[]): string {
  return files.map(({ name }) => quoteName(name)).join(translate(texts.nameSeparator));
}
