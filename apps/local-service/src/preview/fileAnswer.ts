import { contentType, lookup } from 'mime-types';
import { createProjectFiles, OutsideProjectError, type FileStart } from '../agent/projectFiles.ts';
import { isSensitive } from '../operations/files.ts';

export interface ProjectFile {
  /** The project's folder. */
  folder: string;
  path: string;
  /** A page may show other files of the project, such as its pictures; a shared one may not. */
  isAlone: boolean;
}

const MAX_BYTES = 256 * 1024 * 1024;

/** A file for a browser to show. Its scripts don't run: what lies in a project isn't trusted. */
export async function fileAnswer(
  { folder, path, isAlone }: ProjectFile,
  pathname: string,
): Promise<Response | undefined> {
  const wanted = decodePath(pathname);
  if (wanted === undefined || (isAlone && wanted !== path)) return undefined;
  const file = await readShownFile(folder, wanted, MAX_BYTES);
  if (!file) return undefined;

  const type = shownType(wanted, file.bytes);
  return new Response(new Uint8Array(file.bytes), {
    headers: {
      'content-type': type,
      'x-content-type-options': 'nosniff',
      'cache-control': 'no-store',
      // The browser's own viewer for them doesn't start in a sandbox.
      ...(type !== 'application/pdf' && { 'content-security-policy': 'sandbox' }),
    },
  });
}

/** The beginning of a file that may be shown; secrets and what lies outside the project may not. */
export async function readShownFile(
  folder: string,
  path: string,
  maxBytes = 0,
): Promise<FileStart | undefined> {
  if (isSensitive(path)) return undefined;
  try {
    return await createProjectFiles(folder).readStart(path, maxBytes);
  } catch (error) {
    if (error instanceof OutsideProjectError) return undefined;
    throw error;
  }
}

/** The address of a file below its host. */
export function filePathname(path: string): string {
  return `/${path.split('/').map(encodeURIComponent).join('/')}`;
}

function decodePath(pathname: string): string | undefined {
  try {
    return decodeURIComponent(pathname.slice(1));
  } catch {
    return undefined;
  }
}

const SHOWN_TEXTS = /^(text\/(html|css|plain)|image\/svg\+xml|application\/xhtml\+xml)$/;

/** Browsers show a source file only when it calls itself plain text. */
function shownType(path: string, bytes: Buffer): string {
  const type = lookup(path) || 'application/octet-stream';
  const isText = !bytes.subarray(0, 8_000).includes(0);
  if (isText && !SHOWN_TEXTS.test(type) && type !== 'application/pdf') {
    return 'text/plain; charset=utf-8';
  }
  return contentType(type) || type;
}
