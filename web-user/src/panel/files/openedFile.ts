import type { ProjectFileContent } from '@qd/contracts/projectFiles.ts';
import { decodeBase64Text } from '#kit/code-view/index.ts';

/** A file of a project as it can be shown. */
export type OpenedFile = { readonly isTruncated: boolean } & (
  | { readonly kind: 'image'; readonly url: string }
  | { readonly kind: 'text'; readonly text: string; readonly isMarkdown: boolean }
  | { readonly kind: 'binary' }
);

/** A drawing isn't among them: it is shown as the text that it is. */
const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/jpg', 'image/gif', 'image/webp'];

export function openedFile(path: string, content: ProjectFileContent): OpenedFile {
  const { mime = '', content_base64, truncated: isTruncated = false } = content;
  if (IMAGE_TYPES.includes(mime)) {
    // Of half an image there is nothing to see.
    if (isTruncated) return { kind: 'binary', isTruncated };
    return { kind: 'image', url: `data:${mime};base64,${content_base64}`, isTruncated };
  }
  const text = decodeBase64Text(content);
  if (text === undefined) return { kind: 'binary', isTruncated };
  return { kind: 'text', text, isMarkdown: /\.(md|markdown)$/i.test(path), isTruncated };
}
