import type { SessionSource } from '@qd/contracts/session.ts';
import { safeUrl } from '#kit/page/safeUrl.ts';

/** Something that the agent has read, as the summary lists it. */
export interface SourceChip {
  key: string;
  kind: 'web' | 'image' | 'file';
  title: string;
  /** Where it can be read. Uploads are among the session's files. */
  url?: string;
}

export function taskSummarySourceChip(source: SessionSource, index: number): SourceChip {
  const { kind, title, url, attachment_id, content_type = '' } = source;
  const isUpload = kind === 'upload';
  const isImage = isUpload && content_type.startsWith('image/');
  return {
    key: `${kind}:${url ?? attachment_id ?? index}`,
    kind: kind === 'web' ? 'web' : isImage ? 'image' : 'file',
    title,
    url: isUpload ? undefined : safeUrl(url) || undefined,
  };
}
