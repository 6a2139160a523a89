import { createPublicKey, verify } from 'node:crypto';
import { isRecord, parseJson } from '@qd/core/json.ts';
import { compareVersions } from './version.ts';

/** The record that an update feed has of its newest package. */
export interface Release {
  version: string;
  /** Stands beside the record. */
  file: string;
  /** In bytes. */
  size: number;
  /** Of the file, in base64. */
  sha512: string;
}

export const RELEASE_FILE = 'latest.json';
/** Holds the Ed25519 signature of the record's very bytes, in base64. */
export const SIGNATURE_FILE = `${RELEASE_FILE}.sig`;

/** The feed's record is not from the maker of this app. */
export class UntrustedReleaseError extends Error {
  override name = 'UntrustedReleaseError';
}

/** `publicKey`: in base64, as DER. Nothing of an unsigned record is looked at. */
export function readRelease(record: string, signature: string, publicKey: string): Release {
  const key = createPublicKey({
    key: Buffer.from(publicKey, 'base64'),
    format: 'der',
    type: 'spki',
  });
  if (!verify(null, Buffer.from(record), key, Buffer.from(signature, 'base64'))) {
    throw new UntrustedReleaseError('更新源的签名无效');
  }
  const release = parseJson(record);
  if (!isRelease(release)) throw new Error('更新源的内容无效');
  return release;
}

function isRelease(value: unknown): value is Release {
  if (!isRecord(value)) return false;
  const { version, file, size, sha512 } = value;
  return (
    typeof version === 'string' &&
    // It names a folder as well.
    version === version.trim() &&
    compareVersions(version, version) === 0 &&
    typeof file === 'string' &&
    /^\w[\w.+-]*$/.test(file) &&
    Number.isSafeInteger(size) &&
    typeof sha512 === 'string'
  );
}
