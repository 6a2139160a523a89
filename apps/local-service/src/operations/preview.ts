/*
 * Hands out the address of the desktop page for a workspace that the caller owns. A foreign
 * workspace gives NOT_FOUND, and an environment that is absent or not running gives ENV_NOT_READY.
 */
import { owns, ServiceError, type OperationHandlers } from '../operation.ts';
import { requireText } from '../params.ts';
import { environments } from './workspace.ts';

export const previewHandlers: OperationHandlers = {
  /** Links to a page that says so: the cloud server has no screen here. */
  'preview.OpenDesktop'(params, context) {
    const workspaceId = requireText(params, 'workspace_id');
    if (!owns(context, workspaceId)) throw new ServiceError('NOT_FOUND');
    const environment = environments(context.state).get(workspaceId);
    if (environment?.state !== 'running') {
      throw new ServiceError('ENV_NOT_READY', undefined, { reason: 'desktop_not_ready' });
    }
    // Any value but `direct`, or none, counts as `relay`; the address is the same for both.
    const route = params.route === 'direct' ? 'direct' : 'relay';
    return { url: `${context.origin}/dev/v1/desktop`, route };
  },
};
