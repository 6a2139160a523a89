/** A folder's archive on its way into a project: a gzipped tar file, sent in pieces. */
export interface Upload {
  upload_id: string;
  status: 'pending' | 'importing' | 'imported' | 'rejected' | 'failed' | 'expired' | (string & {});
  /** Of every piece but the last, in bytes. */
  chunk_size?: number;
  error?: string;
  /** Why it was rejected. */
  report?: { violation?: string };
}

/** Where a piece is put. */
export interface UploadChunkURL {
  url: string;
}

/** A piece as the client sent it. */
export interface UploadedChunk {
  /** From 0. */
  index: number;
  size: number;
  /** In lower-case hex. */
  sha256: string;
}
