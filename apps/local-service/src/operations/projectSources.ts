import { randomUUID } from 'node:crypto';
import type { ProjectSource, SourceRef } from '@qd/contracts/project.ts';
import {
  projectOf,
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { readText, requireText } from '../params.ts';
import { projectUploads } from './projectUploads.ts';

/** Where a project's files come from. */
export const projectSourceHandlers: OperationHandlers = {
  'project.AttachSource'(params, context): SourceRef {
    const { project_id } = projectOf(params, context);
    const source = (params.source ?? {}) as Params;
    const attached = attachUpload(project_id, source, context);
    // The folder may have changed while the files came.
    const project = projectOf(params, context);
    const known = (project.sources ?? []).filter(
      ({ source_id }) => source_id !== attached.source_id,
    );
    context.state.projects.set(project_id, { ...project, sources: [...known, attached] });
    return { source_id: attached.source_id! };
  },

  /** The files stay: work may be in them that is nowhere else. */
  'project.DetachSource'(params, context): void {
    const project = projectOf(params, context);
    const id = requireText(params, 'source_id');
    const sources = (project.sources ?? []).filter(({ source_id }) => source_id !== id);
    if (sources.length === project.sources?.length) throw new ServiceError('NOT_FOUND');
    context.state.projects.set(project.project_id, { ...project, sources });
  },
};

function attachUpload(projectId: string, source: Params, { state }: CallContext): ProjectSource {
  if (readText(source, 'kind') !== 'upload') throw new ServiceError('NOT_IMPLEMENTED');
  const upload = projectUploads(state).get(requireText(source, 'upload_id'));
  if (upload?.project_id !== projectId) throw new ServiceError('NOT_FOUND');
  const { upload_id, dest_dir } = upload;
  const known = state.projects.get(projectId)?.sources?.find((one) => one.upload_id === upload_id);
  return known ?? { source_id: `src_${randomUUID()}`, kind: 'upload', upload_id, path: dest_dir };
}
