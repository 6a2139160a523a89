/** Access to an account elsewhere. */
export interface ConnectorGrant {
  connector_ref: string;
  type: 'github' | (string & {});
  status: 'active' | 'needs_reauth' | (string & {});
  account_login?: string;
  /** Where the app may see repositories, each with the page that changes that. */
  installations?: { account_login: string; manage_url?: string }[];
  /** The repositories that were chosen, as owner/name. */
  scope?: string[];
}

export interface ListConnectorsResponse {
  grants: ConnectorGrant[];
}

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
  repos: GithubRepo[];
  owners?: string[];
  next_cursor?: string;
  total?: number;
}
