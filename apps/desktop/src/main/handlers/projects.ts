import type { LatencyProbe } from '../site/latencyProbe.ts';
import type { LocalServices } from '../localServices.ts';
import type { HandlersOf } from './handlersOf.ts';

export interface ProjectHandlerOptions extends Pick<
  LocalServices,
  'authorizeFolder' | 'localProjectFolders' | 'localImporter'
> {
  latencyProbe: LatencyProbe;
}

/** Projects and sessions of this computer, and the way to the cloud server's regions. */
export function projectHandlers(
  options: ProjectHandlerOptions,
): HandlersOf<'sync' | 'projects' | 'import' | 'net'> {
  const { authorizeFolder, localProjectFolders: folders, localImporter, latencyProbe } = options;
  return {
    'sync:authorizeFolder': authorizeFolder,
    'projects:pickLocalFolder': () => folders.pick(),
    'projects:bindLocalFolder': (request) => folders.bind(request),
    'projects:revealLocalFolder': ({ projectId }) => folders.reveal(projectId),
    'projects:addLocalExtraFolder': ({ projectId }) => folders.addExtra(projectId),
    'import:prepareLocal': ({ id }) => localImporter.prepare(id),
    'import:packLocal': ({ id }) => localImporter.pack(id),
    'import:uploadLocal': ({ token, originalSessionId, projectId }) =>
      localImporter.upload(token, originalSessionId, projectId),
    'import:pathHashes': ({ paths }) => folders.pathHashes(paths),
    'import:discardLocal': ({ token }) => localImporter.discard(token),
    'net:probeLatency': ({ url }) => latencyProbe(url),
  };
}
