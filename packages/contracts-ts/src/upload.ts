/** A folder's archive on its way into a project: a gzipped tar file, sent in pieces. */
export interface Upload {
  upload_id: string;
  status: 'pending' | 'importing' | 'imported' | 'rejected' | 'failed' | 'expired' | (string & {});
  /** Of every piece but the last, in bytes. */
  chunk_size?: number;
  error?: string;
  report?: UploadReport;
}

/** What the service found in an archive. */
export interface UploadReport {
  /** Why it was rejected. */
  violation?: string;
  /** How many files came in. */
  included_files?: number;
  /** What was left out, by the rule that did it. */
  excluded?: { rule: 'node_modules' | 'env_file' | (string & {}); path?: string }[];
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

/** Announces a file that a message is going to carry. */
export interface AttachmentCreate {
  session_id: string;
  kind?: 'image' | 'attached_file';
  content_type?: string;
  size: number;
  name?: string;
}

/** Where the file is put, and what the service takes it for. */
export interface AttachmentUpload {
  attachment_id: string;
  upload_url: string;
  kind?: string;
  content_type?: string;
}
