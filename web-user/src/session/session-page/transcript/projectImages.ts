import type { ProjectFileContent } from '@qd/contracts/projectFiles.ts';
import type { AppServices } from '#app/appServices.ts';
import { relativeProjectPath } from './projectPath.ts';

/** How many pictures a page keeps. The one asked for first goes first. */
const MAX_IMAGES = 24;
const IMAGE_TYPES: readonly unknown[] = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];

export interface ProjectFolder {
  sessionId: string;
  /** Absent for a chat without a project: its pictures stay links. */
  projectId?: string;
  /** Where the agent works. */
  workdir?: string;
}

export type ResolveImage = (written: string) => string | null | Promise<string | null>;

/** Asks for each picture once, however many rows show it, and again after a failure. */
export function createImageResolver(
  api: AppServices['api'],
  { sessionId: session_id, projectId, workdir }: ProjectFolder,
): ResolveImage {
  const images = new Map<string, string | Promise<string | null>>();

  async function read(project_id: string, path: string): Promise<string | null> {
    try {
      return dataUrl(await api.call('project.ReadFile', { project_id, session_id, path }));
    } catch {
      // The picture stays the link that the agent wrote.
      return null;
    }
  }

  return (written) => {
    if (!projectId) return null;
    const path = relativeProjectPath(written, workdir);
    if (path === null) return null;
    const known = images.get(path);
    if (known !== undefined) return known;

    const request = read(projectId, path);
    images.set(path, request);
    const [oldest] = images.keys();
    if (images.size > MAX_IMAGES && oldest !== undefined) images.delete(oldest);
    void request.then((url) => {
      if (images.get(path) !== request) return;
      if (url === null) images.delete(path);
      else images.set(path, url);
    });
    return request;
  };
}

/** Null for what isn't a whole picture. */
function dataUrl({ mime, content_base64, truncated }: ProjectFileContent): string | null {
  if (truncated || !content_base64 || !IMAGE_TYPES.includes(mime)) return null;
  return `data:${mime};base64,${content_base64}`;
}
