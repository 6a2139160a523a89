import type { ListSecretsResponse, SecretMeta } from '@qd/contracts/secret.ts';
import { owns, ServiceError, type OperationHandlers, type Owner } from '../operation.ts';
import { requireText } from '../params.ts';
import { defineTable } from '../state.ts';

export const secrets = defineTable<SecretMeta>('secrets');

export const secretHandlers: OperationHandlers = {
  'secrets.ListSecrets'(params, context): ListSecretsResponse {
    const scope = requireText(params, 'scope');
    const scopeId = requireText(params, 'scope_id');
    const found = [...secrets(context.state).values()].filter(
      (secret) => secret.scope === scope && secret.scope_id === scopeId && isOwn(secret, context),
    );
    return { secrets: found.toSorted((a, b) => a.name.localeCompare(b.name)) };
  },

  'secrets.DeleteSecret'(params, context): void {
    const secret = secrets(context.state).get(requireText(params, 'secret_id'));
    if (!secret || !isOwn(secret, context)) throw new ServiceError('NOT_FOUND');
    secrets(context.state).delete(secret.secret_id);
  },
};

function isOwn({ scope, scope_id }: SecretMeta, owner: Owner): boolean {
  const project = scope === 'project' ? owner.state.projects.get(scope_id) : undefined;
  return owns(owner, scope === 'project' ? project?.workspace_id : scope_id);
}
