/*
 * Packs a project's files into a zip archive in the background and hands out links to it that
 * expire. `project.ExportProject` stores a record and answers at once, while `pack` goes on and
 * writes its progress and result into that record. Clients then poll `project.GetProjectExport`,
 * which opens the finished upload for a limited time with each answer. The table of exports says
 * how far each one got, and the set `running` says which of them this process is really working
 * on.
 */
import { randomUUID } from 'node:crypto';
import { readdir, readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import type { ProjectExport } from '@qd/contracts/project.ts';
import type { Uploads } from '../http/uploads.ts';
import { projectOf, ServiceError, type OperationHandlers } from '../operation.ts';
import { requireText } from '../params.ts';
import { defineTable, type Project, type ServiceState } from '../state.ts';
import { zip } from '../zip.ts';
import { requireServer } from './workspace.ts';

interface KeptExport extends ProjectExport {
  project_id: string;
  /** The finished archive. */
  upload_id?: string;
}

const projectExports = defineTable<KeptExport>('project-exports');

const LINK_MS = 15 * 60_000;
const ARCHIVE_MS = 24 * 60 * 60_000;
/** More would need another form of archive. */
const MAX_FILES = 65_535;
/**
 * 2 GiB, summed over the files before they are packed.
 */
const MAX_BYTES = 2 ** 31;

/** Removes the archives of a project that goes away. */
export async function forgetExports(
  state: ServiceState,
  projectId: string,
  uploads: Uploads,
): Promise<void> {
  for (const { operation_id, project_id, upload_id } of projectExports(state).values()) {
    if (project_id !== projectId) continue;
    projectExports(state).delete(operation_id);
    if (upload_id) await uploads.remove(upload_id);
  }
}

/** Packs the files of projects, without what Git keeps beside them. */
export function projectExportHandlers(uploads: Uploads) {
  // Lives in memory only, so an unfinished record whose id isn't in here has nobody working on it
  // any more.
  const running = new Set<string>();

  async function pack(kept: KeptExport, { localDir, name }: Project, state: ServiceState) {
    try {
      const names = await listFiles(localDir);
      const sizes = await Promise.all(names.map((file) => sizeOf(path.join(localDir, file))));
      kept.total_bytes = sizes.reduce((sum, size) => sum + size, 0);
      kept.uploaded_bytes = 0;
      kept.status = 'running';
      // Checked against the sizes on disk before any content is read, so a project that is too
      // large fails early. Exactly 65,535 files still pass.
      if (names.length > MAX_FILES || kept.total_bytes > MAX_BYTES) {
        kept.error = 'The project is too large for an archive';
        kept.status = 'failed';
        return;
      }
      const files: [name: string, content: Buffer][] = [];
      for (const file of names) {
        const content = await readFile(path.join(localDir, file));
        // Names in the archive use forward slashes on every platform: `src\a.ts` on Windows
        // becomes `src/a.ts`.
        files.push([file.replaceAll(path.sep, '/'), content]);
        kept.uploaded_bytes += content.length;
      }
      const archive = { name: `${name}.zip`, content_type: 'application/zip' };
      kept.upload_id = await uploads.keep(archive, zip(Object.fromEntries(files)));
      kept.archive_expires_at = new Date(state.now() + ARCHIVE_MS).toISOString();
      // Set last, with no await since the upload was kept, so a client that sees `succeeded` also
      // finds the archive's id and expiry.
      kept.status = 'succeeded';
    } catch (error) {
      // The whole message would tell where the project lies.
      kept.error = (error as NodeJS.ErrnoException).code ?? 'The archive could not be made';
      kept.status = 'failed';
    } finally {
      // Runs after the final status is set, on every way out, so a poll can't take a finished
      // export for an interrupted one.
      running.delete(kept.operation_id);
    }
  }

  return {
    'project.ExportProject'(params, context): ProjectExport {
      const { state } = context;
      const project = projectOf(params, context);
      if (project.run_location === 'local') throw new ServiceError('FORBIDDEN');
      requireServer(project.workspace_id, context);
      const { project_id } = project;
      const operation_id = `op_${randomUUID()}`;
      const kept: KeptExport = { operation_id, project_id, status: 'accepted' };
      projectExports(state).set(operation_id, kept);
      // Has to come before `pack` is called. The call isn't awaited, and `pack` turns its own
      // errors into a failed status.
      running.add(operation_id);
      void pack(kept, project, state);
      return { operation_id, status: 'accepted' };
    },

    /** Each answer brings a link that works for a while. */
    async 'project.GetProjectExport'(params, context): Promise<ProjectExport> {
      const { project_id } = projectOf(params, context);
      const kept = projectExports(context.state).get(requireText(params, 'operation_id'));
      if (kept?.project_id !== project_id) throw new ServiceError('NOT_FOUND');
      const isUnfinished = kept.status === 'accepted' || kept.status === 'running';
      // The service was started anew in the middle.
      if (isUnfinished && !running.has(kept.operation_id)) kept.status = 'failed';

      const { project_id: _project, upload_id, ...shown } = kept;
      if (!upload_id) return shown;
      const now = context.state.now();
      // An expired archive is removed when somebody asks for it. The answer then keeps its status
      // but has no link.
      if (Date.parse(kept.archive_expires_at!) <= now) {
        await uploads.remove(upload_id);
        return shown;
      }
      uploads.openUntil(upload_id, now + LINK_MS);
      return {
        ...shown,
        download_url: uploads.addressOf(context.origin, upload_id),
        download_expires_at: new Date(now + LINK_MS).toISOString(),
      };
    },
  } satisfies OperationHandlers;
}

/**
 * Returns paths relative to the folder. Whole path segments are compared, so `.git` and all below
 * it are left out while `.gitignore` stays. Symbolic links aren't regular files and are skipped.
 */
async function listFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => path.relative(folder, path.join(parentPath, name)))
    .filter((file) => !file.split(path.sep).includes('.git'));
}

async function sizeOf(file: string): Promise<number> {
  return (await stat(file)).size;
}
