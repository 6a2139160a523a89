const KILOBYTE = 1024;
const MEGABYTE = 1024 * KILOBYTE;

/** The size of a project's file, to the byte for small ones; empty when it isn't known. */
export function formatByteSize(bytes: number | undefined): string {
  if (bytes === undefined) return '';
  if (bytes >= MEGABYTE) return `${(bytes / MEGABYTE).toFixed(1)} MB`;
  return bytes >= KILOBYTE ? `${(bytes / KILOBYTE).toFixed(1)} KB` : `${bytes} B`;
}
