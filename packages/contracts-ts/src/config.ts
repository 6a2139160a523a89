/** The user's settings that count on every device: the answer of `config.GetConfig`. */
export interface ScopeConfig {
  /** Rises with every write. */
  version?: number;
  updated_at?: string;
  default_permission_mode?: PermissionMode;
  default_message_delivery?: 'queue' | 'steer';
  auto_source_fallback?: boolean;
  /** Written by other screens and clients. */
  [setting: string]: unknown;
}

/** What an agent may do without asking. */
export const PERMISSION_MODES = ['ask', 'auto', 'full'] as const;
export type PermissionMode = (typeof PERMISSION_MODES)[number];
