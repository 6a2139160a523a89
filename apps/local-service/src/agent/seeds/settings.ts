/*
 * Supplies sample secrets and sync settings as plain data, with the ids of the workspace and the
 * user passed in and those of projects and sessions fixed to the other samples. The secrets carry
 * a name and at most a masked value, never a full one.
 */
import type { SecretMeta } from '@qd/contracts/secret.ts';
import type { KeptSyncSettings } from '../../operations/sync.ts';

/** What the tea shop's server needs. One of its variables is there for the whole workspace, too. */
export function sampleSecrets(workspace_id: string): SecretMeta[] {
  // Spread into each secret below. LOG_LEVEL appears under both scopes, so a name alone doesn't
  // identify a secret; secret_id does.
  const workspace = { scope: 'workspace', scope_id: workspace_id } as const;
  const project = { scope: 'project', scope_id: 'p_tea_shop' } as const;
  return [
    { secret_id: 'sec_npm', name: 'NPM_TOKEN', sensitive: true, ...workspace },
    {
      secret_id: 'sec_level',
      name: 'LOG_LEVEL',
      sensitive: false,
      masked_value: 'in••',
      ...workspace,
    },
    {
      secret_id: 'sec_shop_level',
      name: 'LOG_LEVEL',
      sensitive: false,
      masked_value: 'de•••',
      ...project,
    },
    { secret_id: 'sec_payment', name: 'PAYMENT_KEY', sensitive: true, ...project },
    {
      secret_id: 'sec_banner',
      name: 'SHOP_BANNER',
      sensitive: false,
      masked_value: '',
      ...project,
    },
  ];
}

/** One project and two chats differ from the rest. */
export function sampleSyncSettings(userId: string): Map<string, KeptSyncSettings> {
  // Each key is the id of what the setting applies to, and scope tells which kind of id that is.
  // What has no entry here has no setting of its own.
  return new Map<string, KeptSyncSettings>([
    [userId, { scope: 'user', mode: 'custom', custom_default: 'auto' }],
    ['p_trail_notes', { scope: 'project', mode: 'manual' }],
    ['s_orders', { scope: 'session', mode: 'manual' }],
    ['s_capped', { scope: 'session', mode: 'auto' }],
  ]);
}
