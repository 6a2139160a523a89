/** How much of a text is shown. */
const SHOWN_BYTES = 1024 * 1024;
/** How far a file is searched for the zeros that only binary files have. */
const SEARCHED_BYTES = 8000;

export interface TextPreview {
  /** Undefined for a binary file. */
  text: string | undefined;
  isTruncated: boolean;
}

export function decodeTextPreview(file: Uint8Array): TextPreview {
  const isTruncated = file.length > SHOWN_BYTES;
  const bytes = file.subarray(0, SHOWN_BYTES);
  return { text: decode(bytes, isTruncated), isTruncated };
}

function decode(bytes: Uint8Array, isTruncated: boolean): string | undefined {
  if (bytes.subarray(0, SEARCHED_BYTES).includes(0)) return undefined;
  try {
    // The cut may have halved the last character, which a stream keeps for later.
    const decoder = new TextDecoder('utf-8', { fatal: !isTruncated });
    return decoder.decode(bytes, { stream: isTruncated });
  } catch {
    return undefined;
  }
}
