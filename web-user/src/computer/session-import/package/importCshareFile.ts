import type { CreateSessionImportRequest } from '@qd/contracts/sessionImport.ts';
import { NetworkError, ZhEnError } from '@qd/core/api/errors.ts';
import type { TextPair } from '@qd/core/text.ts';
import { translate } from '#kit/text/language.ts';
import { followImport, type FollowOptions } from '../followImport.ts';
import {
  failedImport,
  outcomeOfError,
  outcomeOfRecord,
  type ImportOutcome,
  type ImportWording,
} from '../outcome.ts';
import { outcomeTexts, packageReasons } from '../outcomeTexts.ts';
import { packageTexts as texts } from './packageTexts.ts';

export type PackageStage = 'hashing' | 'uploading' | 'processing';

export interface ImportCshareOptions extends Omit<FollowOptions, 'timeoutMs'> {
  /** For the message when it is used up. */
  dailyLimit?: number;
  /** Without it the package becomes a chat of its own. */
  projectId?: string;
  onStage?: (stage: PackageStage) => void;
  /** Sends the file to its address and answers the HTTP status. */
  put?: (url: string, file: Blob) => Promise<number>;
}

const MAX_BYTES = 50 * 1024 * 1024;
const WORDING: ImportWording = { reasons: packageReasons, unexpected: outcomeTexts.failedWith };

/** Why the file can't be a session package; undefined for one that may be. */
export function checkCshareFile({ name, size }: Pick<File, 'name' | 'size'>): TextPair | undefined {
  if (!name.toLowerCase().endsWith('.cshare')) return texts.onlyPackages;
  if (size === 0) return texts.empty;
  return size > MAX_BYTES ? packageReasons.too_large : undefined;
}

/** Makes a new chat of a session package. Never fails. */
export async function importCshareFile(
  file: File,
  { dailyLimit, projectId, onStage, put = putPackage, ...following }: ImportCshareOptions,
): Promise<ImportOutcome> {
  const fault = checkCshareFile(file);
  if (fault) return failedImport(fault);
  try {
    onStage?.('hashing');
    const request: CreateSessionImportRequest = {
      format: 'cshare',
      byte_size: file.size,
      sha256: await fileSha256Hex(file),
      ...(projectId && { project_id: projectId }),
    };
    const { import_id, upload_url = '' } = await following.call(
      'session.CreateSessionImport',
      request,
    );
    onStage?.('uploading');
    const status = await put(upload_url, file);
    if (status < 200 || status > 299) return failedImport(texts.uploadFailed, { status });

    onStage?.('processing');
    const end = await followImport(import_id, following);
    return typeof end === 'string'
      ? failedImport(outcomeTexts.left)
      : outcomeOfRecord(end, WORDING);
  } catch (error) {
    return outcomeOfError(error, WORDING, dailyLimit);
  }
}

/** The line that tells how the import of a file has ended. */
export function cshareResultText(name: string, outcome: ImportOutcome): string {
  if (!outcome.ok) return outcome.text;
  const { messageCount: n } = outcome;
  return n === undefined
    ? translate(texts.done, { name })
    : translate(texts.doneWithCount, { name, n });
}

async function fileSha256Hex(file: Blob): Promise<string> {
  const bytes = await file.arrayBuffer().catch((cause: unknown) => {
    throw new ZhEnError(texts.readFailed, { cause });
  });
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** The address is signed for this file alone, and gets nothing that tells who the user is. */
async function putPackage(url: string, body: Blob): Promise<number> {
  const headers = { 'Content-Type': 'application/zip' };
  try {
    return (await fetch(url, { method: 'PUT', headers, body, credentials: 'omit' })).status;
  } catch (cause) {
    throw new NetworkError(undefined, { cause });
  }
}
