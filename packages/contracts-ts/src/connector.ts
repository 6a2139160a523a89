import type { ServiceText } from './common.ts';

/** Access to an account elsewhere. */
export interface ConnectorGrant {
  connector_ref: string;
  /** Absent in older records, which have it as `type`. */
  provider?: 'github' | 'gmail' | (string & {});
  type?: 'github' | 'gmail' | (string & {});
  status: 'active' | 'needs_reauth' | 'revoked' | (string & {});
  account_label?: string;
  account_login?: string;
  account_email?: string;
  created_at?: string;
  /** Where the app may see repositories, each with the page that changes that. */
  installations?: ConnectorInstallation[];
  /** The repositories that were chosen, as owner/name. */
  scope?: string[];
  /** What Gmail may be used for. */
  scope_tier?: 'read_send' | 'send_only' | (string & {});
  /** What the provider has granted, in its own words. */
  granted_scopes?: string[];
}

export interface ConnectorInstallation {
  account_login: string;
  manage_url?: string;
  installation_id?: string | number;
  repository_selection?: 'all' | 'selected' | (string & {});
  repo_count?: number;
}

export interface ListConnectorsResponse {
  grants?: ConnectorGrant[];
}

/** A service whose accounts can be connected. */
export interface ConnectorCatalogEntry {
  provider: string;
  name: string;
  group: 'code' | 'mail' | 'app' | (string & {});
  summary?: ServiceText;
  info?: ServiceText;
  /** The provider's own logo when absent. */
  logo_key?: string;
}

export interface ListConnectorCatalogResponse {
  entries?: ConnectorCatalogEntry[];
}

/** Begins an authorization. `client` tells where it leads back to. */
export interface StartConnectRequest {
  /** Not needed where the operation names it. */
  provider?: string;
  client: 'desktop' | 'web';
  scope_tier?: 'read_send' | 'send_only';
}

export interface StartConnectResponse {
  /** A page for the system browser. */
  authorize_url: string;
  expires_at: string;
}

/** The answer of `connector.FinishConnect`. */
export interface FinishConnectResponse {
  provider?: string;
  status: 'connected' | 'error' | (string & {});
  reason?: string;
}

/**
 * A `BroadcastChannel` of the service's site. An authorization that leads back to no app ends with a page
 * of the service, which tells here how.
 */
export const CONNECTOR_CHANNEL = 'qd.connector';

export type ConnectorOutcome = { provider: string } & (
  | { status: 'connected' }
  | { status: 'error'; reason: 'access_denied' | 'account_mismatch' | (string & {}) }
);

/** What agents may do with a connected account. */
export interface ConnectorAccess {
  status: 'active' | 'reauth' | 'revoked' | (string & {});
  /** Goes back with each change, so that none is made on what no longer holds. */
  revision: string | number;
  account?: { label?: string };
  tools: ConnectorTool[];
}

export interface ConnectorTool {
  id: string;
  label: ServiceText;
  description?: ServiceText;
  /** Why it is as it is. */
  reason?: ServiceText;
  enabled: boolean;
  /** The account's authorization covers it. */
  granted: boolean;
  /** The user may switch it. */
  mutable: boolean;
}

/** Why a change of access was refused: `details.reason` of the error. */
export type ConnectorAccessRefusal =
  | 'revision_mismatch'
  | 'needs_reauth'
  | 'revoked'
  | 'tool_not_mutable';

export interface GithubRepo {
  /** Owner and name, with a slash between. */
  full_name: string;
  owner: string;
  name: string;
  private?: boolean;
  language?: string;
  pushed_at?: string;
}

export interface ListGithubReposResponse {
  repos?: GithubRepo[];
  owners?: string[];
  next_cursor?: string;
  total?: number;
}
