import type { Attachment } from '@qd/contracts/events.ts';
import { ZhEnError } from '@qd/core/api/errors.ts';
import type { FilesPort } from '@qd/core/platform/ports.ts';
import { formatPair } from '@qd/core/text.ts';
import { FILE_MAX_BYTES, noRoomText } from '../attachmentLimits.ts';
import type { UploadOptions } from '../attachmentSettings.ts';
import { attachmentTexts } from '../attachmentTexts.ts';
import { unlessAborted } from './unlessAborted.ts';
import { refusalTexts } from './uploadTexts.ts';

/**
 * Names a file of this computer to an agent that runs here too. One that lies outside the project's
 * folder, or nowhere any more, is copied into it, since the agent can't read it otherwise.
 */
export async function attachLocalFile(
  { files, sessionId }: { files: FilesPort; sessionId: string },
  file: File,
  { onProgress, signal, onCopying, copyRoom }: UploadOptions,
): Promise<Attachment> {
  const { name, size } = file;
  const attachment = (ref: string): Attachment => ({ kind: 'local_file', ref, name, size });
  const tooLarge = () => new ZhEnError(formatPair(attachmentTexts.fileTooLarge, { name }));

  const found = await unlessAborted(files.localRef?.(sessionId, file), signal);
  if (found?.ok) return attachment(found.path);
  const reason = found?.reason ?? 'no_path';
  const isElsewhere = reason === 'outside' || reason === 'no_path';
  if (!isElsewhere || !files.copyLocal) throw new ZhEnError(refusalTexts[reason]);

  if (size > FILE_MAX_BYTES) throw tooLarge();
  if (copyRoom && size > copyRoom()) throw new ZhEnError(noRoomText(name));
  onCopying?.();
  const copy = await unlessAborted(files.copyLocal(sessionId, file, onProgress, signal), signal);
  if (copy.ok) return attachment(copy.path);
  throw copy.reason === 'too_large' ? tooLarge() : new ZhEnError(refusalTexts[copy.reason]);
}
