/** The signed-in user: the answer of `account.GetMe`. */
export interface User {
  user_id: string;
  display_name?: string;
  email?: string;
  /** How the user can sign in, such as `google`. */
  login_methods?: string[];
  /** What is open to this user, such as `local_exec`. */
  features?: string[];
}

/** What a user's projects and sessions belong to. */
export interface Workspace {
  workspace_id: string;
  name?: string;
  region?: string;
  type?: 'team' | (string & {});
  owner_user_id?: string;
  settings?: WorkspaceSettings;
}

/** What counts for the whole workspace. A change carries only the fields that it sets. */
export interface WorkspaceSettings {
  /** After how many quiet days a chat is archived; 0 for never. */
  auto_archive_days?: number;
  /** Agents may administer the cloud server. Absent means yes. */
  vm_admin_enabled?: boolean;
}

/** A workspace's cloud server. */
export interface Environment {
  state: EnvironmentState;
  /** What the service is doing with it. */
  pending_operation?: {
    kind: 'provision' | 'resume' | 'replace' | (string & {});
    started_at?: string;
  };
  provision_phase?: 'creating_instance' | 'initializing' | (string & {});
  failure_reason?: string;
  /** What its agents can do, as it reports them. */
  harness_capabilities?: unknown;
  region?: string;
  /** The region in words. */
  region_display?: string;
  /** The region that its traffic comes from. */
  geo?: string;
  egress_ip?: string;
  storage?: { used_bytes?: number; total_bytes?: number };
  /** What became of `vm_admin_enabled`. Absent until the server has reported. */
  vm_admin_state?: 'on' | 'off' | 'failed' | 'unsupported' | (string & {});
  vm_admin_reported_at?: string;
}

export type EnvironmentState =
  | 'running'
  | 'provisioning'
  | 'replacing'
  | 'retained'
  | 'failed'
  | 'deleted'
  | (string & {});

/** Where cloud servers can run: the answer of `lifecycle.ListGeos`. */
export interface ListGeosResponse {
  geos: Geo[];
  default_geo?: string;
}

export interface Geo {
  geo_id: string;
  name?: string;
  city?: string;
  /** Two letters. */
  country_code?: string;
  /** False while it can't be bought. `reason` tells why. */
  available?: boolean;
  reason?: string;
  /** An address to measure the latency against. */
  probe_url?: string;
}
