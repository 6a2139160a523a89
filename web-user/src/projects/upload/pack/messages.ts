import type { UploadFile } from '../readFolder.ts';

/** A piece of the archive. */
export interface UploadPiece {
  blob: Blob;
  /** In lower-case hex. */
  sha256: string;
}

export type ToPackWorker =
  | { t: 'files'; files: readonly UploadFile[] }
  | { t: 'pack'; pieceBytes: number };

export type FromPackWorker =
  | { t: 'piece'; piece: UploadPiece }
  | { t: 'end' }
  | { t: 'unreadable'; path: string }
  | { t: 'failed'; error: unknown };
