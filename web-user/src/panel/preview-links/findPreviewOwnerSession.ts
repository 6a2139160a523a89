import type { Session } from '@qd/contracts/session.ts';
import type { AppServices } from '#app/appServices.ts';

/**
 * The id of the chat beside which a project's site is best looked at: the one that serves it, else
 * another of the project.
 */
export async function findPreviewOwnerSession(
  { call }: AppServices['api'],
  projectId: string,
  port: number,
): Promise<string | undefined> {
  const request = { project_id: projectId };
  // Without one of the answers the other still helps.
  const [served, listed] = await Promise.all([
    call('preview.ListPorts', request).catch(() => undefined),
    call('session.ListSessions', { ...request, page: { limit: 50 } }).catch(() => undefined),
  ]);
  const servers = [...(served?.previews ?? []), ...(served?.ports ?? [])];
  const owner = servers.find((server) => server.port === port)?.session_id;
  const candidates = listed?.sessions?.filter(canShowPreview) ?? [];
  const found = candidates.find(({ session_id }) => session_id === owner) ?? candidates[0];
  return found?.session_id;
}

/** Its page reaches the project's server. */
function canShowPreview({ state, standalone, control_side }: Session): boolean {
  return state !== 'archived' && !standalone && control_side !== 'local';
}
