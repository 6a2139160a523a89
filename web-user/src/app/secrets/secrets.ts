import type { SecretMeta } from '@qd/contracts/secret.ts';
import type { Services } from '../services/services.ts';

/** Whose values they are: one project's, or the workspace's for all its projects. */
export type SecretScope = Pick<SecretMeta, 'scope' | 'scope_id'>;

export async function listSecrets(
  call: Services['call'],
  { scope, scope_id }: SecretScope,
): Promise<SecretMeta[]> {
  const params = { scope, scope_id };
  const { secrets = [] } = await call('secrets.ListSecrets', params);
  return secrets;
}

/** A value is taken for a secret unless the service says that it is none. */
export function isSecret({ sensitive }: Pick<SecretMeta, 'sensitive'>): boolean {
  return sensitive !== false;
}
