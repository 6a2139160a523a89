/*
 * Lists sample grants for connected services, some active and some that need a new sign-in. The
 * GitHub ones are marked by `type`, the others by `provider`. Where scopes are given they come
 * from the connector catalogue, and are undefined if it has no such connector. The installations
 * are numbered by index: the first has id 4100 and all repositories, the second 4101 and selected
 * ones.
 */
import type { ConnectorGrant } from '@qd/contracts/connector.ts';
import { connectorOf } from '../../connectors/catalog.ts';

/**
 * Spread into each grant, so they share one fixed time that doesn't move with the service's clock.
 */
const since = { created_at: '2026-01-12T09:30:00.000Z' };

/** GitHub twice, once with access that has ended; mail, and two apps. */
export const SAMPLE_GRANTS: readonly ConnectorGrant[] = [
  {
    connector_ref: 'con_github',
    type: 'github',
    status: 'active',
    account_login: 'lin-mei',
    installations: ['lin-mei', 'lakeside-tea'].map((account_login, index) => ({
      account_login,
      installation_id: `${4100 + index}`,
      repository_selection: index === 0 ? 'all' : 'selected',
      repo_count: index === 0 ? 65 : 30,
      manage_url: `https://github.com/settings/installations/${4100 + index}`,
    })),
    granted_scopes: connectorOf('github')?.scopes,
    ...since,
  },
  {
    connector_ref: 'con_github_old',
    type: 'github',
    status: 'needs_reauth',
    account_login: 'lin-mei-old',
    ...since,
  },
  {
    connector_ref: 'con_gmail',
    provider: 'gmail',
    status: 'active',
    account_email: 'lin@example.com',
    scope_tier: 'read_send',
    granted_scopes: connectorOf('gmail')?.scopes,
    ...since,
  },
  {
    connector_ref: 'con_notion',
    provider: 'notion',
    status: 'active',
    account_label: 'Qingshan Tea',
    ...since,
  },
  {
    connector_ref: 'con_linear',
    provider: 'linear',
    status: 'needs_reauth',
    account_label: 'lin@example.com',
    ...since,
  },
];
