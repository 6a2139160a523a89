import type { ConnectorGrant } from '@qd/contracts/connector.ts';
import type { Services } from '#app/services/services.ts';

// What the user's grants say about a connector.

/** Reading mail is a grant of its own, which Google's page lets the user leave out. */
const GMAIL_READING = 'https://www.googleapis.com/auth/gmail.readonly';

/** Lists the grants. An answer that a later one has overtaken gives those of the later one. */
export function createGrantList(call: Services['call']): () => Promise<ConnectorGrant[]> {
  let askedCount = 0;
  let newest: { ticket: number; grants: ConnectorGrant[] } = { ticket: 0, grants: [] };
  return async () => {
    askedCount += 1;
    const ticket = askedCount;
    const { grants = [] } = await call('connector.ListGrants', {});
    if (ticket > newest.ticket) newest = { ticket, grants };
    return newest.grants;
  };
}

const isOf = (provider: string) => (grant: ConnectorGrant) =>
  (grant.provider || grant.type) === provider;

/**
 * The grant that stands for a connector. One that works counts more than one that has expired: the
 * user may have connected another account since.
 */
export function grantOf(
  grants: readonly ConnectorGrant[],
  provider: string,
): ConnectorGrant | undefined {
  const live = grants.filter(isOf(provider)).filter(({ status }) => status !== 'revoked');
  return live.find((grant) => !isExpired(grant)) ?? live[0];
}

export function activeGrantOf(
  grants: readonly ConnectorGrant[],
  provider: string,
): ConnectorGrant | undefined {
  return grants.filter(isOf(provider)).find(({ status }) => status === 'active');
}

export const isExpired = ({ status }: ConnectorGrant): boolean => status === 'needs_reauth';

export function accountName(grant: ConnectorGrant): string {
  return grant.account_label || grant.account_login || grant.account_email || '';
}

/** Google has granted sending alone, though reading was asked for. */
export function isSendingOnly(grant: ConnectorGrant): boolean {
  const { scope_tier, granted_scopes } = grant;
  return (
    !isExpired(grant) &&
    scope_tier === 'read_send' &&
    granted_scopes !== undefined &&
    !granted_scopes.includes(GMAIL_READING)
  );
}

// An authorization has ended when the grant is another one than before. These tell.

export function githubFingerprint(grant: ConnectorGrant | undefined): string {
  if (!grant) return '';
  const { connector_ref, status, installations = [] } = grant;
  const access = installations.map(({ installation_id, repository_selection, repo_count = 0 }) => [
    installation_id,
    repository_selection,
    repo_count,
  ]);
  return JSON.stringify([connector_ref, status, access]);
}

export function gmailFingerprint(grant: ConnectorGrant | undefined): string {
  if (!grant) return '';
  const { connector_ref, status, account_email, scope_tier, granted_scopes = [] } = grant;
  const fields = [connector_ref, status, account_email, scope_tier, granted_scopes];
  return JSON.stringify([...fields, grant.created_at]);
}
