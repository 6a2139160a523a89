/*
 * Takes a gzipped tar archive in pieces and unpacks it into a folder of an existing project. Begin
 * records the sizes to expect, ChunkURL gives out an address for each piece, and Commit compares
 * the stored pieces with the client's digests before it starts the unpacking in the background.
 * The client learns the outcome through Get, from the status in the uploads table. The piece files
 * belong to the shared Uploads store and are removed after unpacking or together with the project.
 */
import { createHash, randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { createGunzip } from 'node:zlib';
import type { Upload, UploadChunkURL, UploadedChunk } from '@qd/contracts/upload.ts';
import { createProjectFiles, type Author } from '../agent/projectFiles.ts';
import type { Uploads } from '../http/uploads.ts';
import {
  projectOf,
  ServiceError,
  type OperationHandlers,
  type Owner,
  type Params,
} from '../operation.ts';
import { invalid, readInteger, requireText } from '../params.ts';
import { defineTable, type ServiceState } from '../state.ts';
import { isSafeName, RefusedArchive, untar } from '../untar.ts';

/** An upload with the pieces that have an address. */
export interface ProjectUpload extends Upload {
  project_id: string;
  dest_dir: string;
  archive_bytes: number;
  chunk_count: number;
  began_at: number;
  /** Each one's file, by its index. */
  pieces: Record<number, string>;
}

export const projectUploads = defineTable<ProjectUpload>('project-uploads');

const MEBIBYTE = 1024 * 1024;
const CHUNK_BYTES = 16 * MEBIBYTE;
/**
 * These bounds go to untar for the unpacked files. The total also bounds the packed archive: 2048
 * / 16 gives 128 pieces, and 8 to spare make 136.
 */
const LIMITS = { files: 50_000, fileBytes: 100 * MEBIBYTE, totalBytes: 2048 * MEBIBYTE };
/** Packing hardly ever makes a file larger, and then only a little. */
const MAX_CHUNKS = LIMITS.totalBytes / CHUNK_BYTES + 8;
const DAY_MS = 24 * 60 * 60_000;

/** Removes what was sent for a project that goes away: a cancelled upload can be large. */
export async function forgetUploads(
  state: ServiceState,
  projectId: string,
  uploads: Uploads,
): Promise<void> {
  const left = [...projectUploads(state).values()].filter(
    ({ project_id }) => project_id === projectId,
  );
  // The records go before the first await, so a call that arrives while the files are being
  // removed already gets NOT_FOUND.
  for (const { upload_id } of left) projectUploads(state).delete(upload_id);
  await Promise.all(left.flatMap(({ pieces }) => Object.values(pieces)).map(uploads.remove));
}

/** Ends what was under way in a service that was killed, and what nobody has gone on with for a day. */
export function endLeftUploads(state: ServiceState): void {
  for (const upload of projectUploads(state).values()) {
    // Expiry concerns pending uploads alone. An importing one has lost its unpacking with the old
    // process, because that work isn't stored anywhere, so it counts as failed however young it
    // is.
    const isLate = upload.status === 'pending' && isExpired(upload, state);
    if (isLate) upload.status = 'expired';
    else if (upload.status === 'importing') upload.status = 'failed';
    else continue;
    for (const id of Object.values(upload.pieces)) state.table('uploads').delete(id);
  }
}

/**
 * Exactly 24 hours still counts as in time; one millisecond more doesn't.
 */
const isExpired = ({ began_at }: ProjectUpload, state: ServiceState) =>
  state.now() - began_at > DAY_MS;

/**
 * Brings folders into projects.
 *
 *   pending ─ Commit ─→ importing ─→ imported | rejected | failed
 *      └ a day later ─→ expired
 */
export function projectUploadHandlers(uploads: Uploads) {
  // Ids between a successful Commit and the end of their unpacking. Two Commits can both pass the
  // status check while pieces are being hashed; the later one then finds the id here.
  const running = new Set<string>();

  function uploadOf(params: Params, owner: Owner): ProjectUpload {
    const upload = projectUploads(owner.state).get(requireText(params, 'upload_id'));
    if (!upload) throw new ServiceError('NOT_FOUND');
    // The result is dropped: the call is here to refuse an upload whose project the caller can't
    // reach.
    projectOf({ project_id: upload.project_id }, owner);
    // No timer is needed, since a late upload turns expired when someone next asks for it.
    // ChunkURL then answers CONFLICT, and Commit returns the record as it is.
    if (upload.status === 'pending' && isExpired(upload, owner.state)) upload.status = 'expired';
    return upload;
  }

  /** Each piece must be the one that the client has sent, so that no damage gets into a project. */
  async function checkPieces(upload: ProjectUpload, chunks: readonly UploadedChunk[]) {
    // Count and sum are compared with what Begin recorded before any file is read, as hashing is
    // the slow part.
    const bytes = chunks.reduce((sum, { size }) => sum + size, 0);
    const isWhole = chunks.length === upload.chunk_count && bytes === upload.archive_bytes;
    if (!isWhole) throw invalid('chunks');
    for (const [index, chunk] of chunks.entries()) {
      const found = await digestOf(uploads.fileOf(upload.pieces[index] ?? ''));
      // The client must list the pieces in index order, with digests in lowercase hex. An
      // unreadable file has no size, which equals no number, so the digest is compared only when
      // there is one.
      if (chunk.index !== index || found?.size !== chunk.size || found.sha256 !== chunk.sha256) {
        throw new ServiceError('INVALID_ARGUMENT', undefined, { reason: 'chunk_mismatch', index });
      }
    }
  }

  // Commit doesn't wait for this, so an error in unpacking ends up in the status that Get shows,
  // not in the answer to Commit.
  async function unpack(upload: ProjectUpload, localDir: string, author: Author) {
    const { dest_dir, pieces, chunk_count } = upload;
    // A folder beside the project's own, so that an archive refused halfway has put nothing into
    // the project. The id keeps two uploads to one project apart.
    const unpacked = `${localDir}.${upload.upload_id}`;
    // Ordered by index, whatever order the addresses were asked for in: the pieces are cuts of one
    // gzip stream and make sense only in sequence.
    const files = Array.from({ length: chunk_count }, (_, index) => uploads.fileOf(pieces[index]!));
    try {
      // The pipeline resolves to what its last function returns, here the names that untar wrote.
      const names = await pipeline(readAll(files), createGunzip(), (bytes) =>
        untar(bytes, unpacked, LIMITS),
      );
      await createProjectFiles(localDir).adopt(unpacked, names, dest_dir, author);
      upload.status = 'imported';
      upload.report = { included_files: names.length };
    } catch (error) {
      // Only a refusal is a verdict on the archive, and its message goes into the report. Other
      // errors, such as broken gzip data or a full disk, become a plain failure.
      const isRefused = error instanceof RefusedArchive;
      upload.status = isRefused ? 'rejected' : 'failed';
      if (isRefused) upload.report = { violation: error.message };
    } finally {
      running.delete(upload.upload_id);
      await rm(unpacked, { recursive: true, force: true });
      await Promise.all(Object.values(pieces).map(uploads.remove));
    }
  }

  return {
    'upload.Begin'(params, context): Upload {
      const { project_id } = projectOf(params, context);
      const dest_dir = requireText(params, 'dest_dir');
      const archive_bytes = readInteger(params, 'archive_bytes') ?? 0;
      const chunk_count = readInteger(params, 'chunk_count') ?? 0;
      if (!isSafeName(dest_dir)) throw invalid('dest_dir');
      if (chunk_count < 1 || chunk_count > MAX_CHUNKS) throw invalid('chunk_count');
      // The last piece may be short: 40 MiB makes 2.5 pieces, rounded up to 3. An empty archive
      // would need 0 pieces, which the check above has already refused.
      if (Math.ceil(archive_bytes / CHUNK_BYTES) !== chunk_count) throw invalid('archive_bytes');
      const upload: ProjectUpload = {
        upload_id: `upl_${randomUUID()}`,
        status: 'pending',
        chunk_size: CHUNK_BYTES,
        project_id,
        dest_dir,
        archive_bytes,
        chunk_count,
        pieces: {},
        began_at: context.state.now(),
      };
      projectUploads(context.state).set(upload.upload_id, upload);
      return shown(upload);
    },

    'upload.ChunkURL'(params, context): UploadChunkURL {
      const upload = uploadOf(params, context);
      const index = readInteger(params, 'index') ?? -1;
      if (upload.status !== 'pending') throw new ServiceError('CONFLICT');
      if (index < 0 || index >= upload.chunk_count) throw invalid('index');
      const piece = { name: `${index}`, content_type: 'application/octet-stream' };
      // Asking again for an index gives the same piece, so Commit has one file per index to check.
      upload.pieces[index] ??= uploads.expect(piece);
      return { url: uploads.addressOf(context.origin, upload.pieces[index]) };
    },

    async 'upload.Commit'(params, context): Promise<Upload> {
      const upload = uploadOf(params, context);
      // A repeated Commit gets the present status and starts nothing.
      if (upload.status !== 'pending') return shown(upload);
      await checkPieces(upload, readChunks(params));
      // Another call may have been as quick.
      if (running.has(upload.upload_id)) return shown(upload);
      // Looked up anew, because the project may have been deleted while the pieces were hashed.
      const { localDir } = projectOf({ project_id: upload.project_id }, context);
      // There is no await between the check of the running ids and this step, so no other Commit
      // can slip in between.
      upload.status = 'importing';
      running.add(upload.upload_id);
      const { display_name: name, email } = context.user;
      void unpack(upload, localDir, { name, email });
      return shown(upload);
    },

    'upload.Get': (params, context) => shown(uploadOf(params, context)),
  } satisfies OperationHandlers;
}

/**
 * Leaves out what is for internal use, such as the ids of the pieces.
 */
function shown({ upload_id, status, chunk_size, error, report }: ProjectUpload): Upload {
  return { upload_id, status, chunk_size, error, report };
}

/**
 * A missing index or size becomes -1, which no stored piece matches, so checkPieces refuses it.
 */
function readChunks({ chunks }: Params): UploadedChunk[] {
  if (!Array.isArray(chunks)) throw invalid('chunks');
  return chunks.map((chunk: Params) => ({
    index: readInteger(chunk, 'index') ?? -1,
    size: readInteger(chunk, 'size') ?? -1,
    sha256: requireText(chunk, 'sha256'),
  }));
}

async function digestOf(file: string) {
  const hash = createHash('sha256');
  let size = 0;
  try {
    for await (const bytes of createReadStream(file)) {
      hash.update(bytes);
      size += bytes.length;
    }
  } catch {
    // It was never sent.
    return undefined;
  }
  return { size, sha256: hash.digest('hex') };
}

/**
 * Opens each file when the one before it is used up, so that a large upload doesn't hold all its
 * files open.
 */
async function* readAll(files: readonly string[]): AsyncGenerator<Buffer> {
  for (const file of files) yield* createReadStream(file);
}
