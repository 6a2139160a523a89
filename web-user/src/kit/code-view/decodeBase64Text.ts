import type { ProjectFileContent } from '@qd/contracts/projectFiles.ts';
import { decodeBase64 } from '../page/base64.ts';

/** How far a file is searched for the zeros that only binary files have. */
const SEARCHED_BYTES = 8000;

/** The text of a file; undefined for a binary one. */
export function decodeBase64Text({
  content_base64,
  truncated = false,
}: Pick<ProjectFileContent, 'content_base64' | 'truncated'>): string | undefined {
  try {
    const bytes = decodeBase64(content_base64);
    if (bytes.subarray(0, SEARCHED_BYTES).includes(0)) return undefined;
    // Where a file was cut, its last character may be there in part. As a stream it may still go on.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: truncated });
  } catch {
    // Neither base64 nor UTF-8.
    return undefined;
  }
}
