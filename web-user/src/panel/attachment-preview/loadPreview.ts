import type { FilePreviewKind } from '#kit/code-view/index.ts';
import { decodeTextPreview, type TextPreview } from './decodeTextPreview.ts';

export type LoadedPreview =
  | ({ kind: 'markdown' | 'text' } & TextPreview)
  /** An object address, to be revoked. */
  | { kind: 'pdf' | 'image'; url: string };

const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif'];

/** Fetches a stored file from its signed address, which needs to know nothing of the user. */
export async function loadPreview(
  address: string,
  kind: FilePreviewKind,
  contentType: string | undefined,
  signal: AbortSignal,
): Promise<LoadedPreview> {
  const response = await fetch(address, { credentials: 'omit', signal });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  if (kind === 'markdown' || kind === 'text') {
    return { kind, ...decodeTextPreview(await response.bytes()) };
  }

  const file = await response.blob();
  // The type is ours to choose: opened by itself, an object address runs as a page of this site.
  const imageType = [file.type, contentType].find((type) => type && IMAGE_TYPES.includes(type));
  const type = kind === 'pdf' ? 'application/pdf' : (imageType ?? 'image/png');
  return { kind, url: URL.createObjectURL(new Blob([file], { type })) };
}
