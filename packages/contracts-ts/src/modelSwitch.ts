import type { EffortLevel } from './common.ts';
import type { CredentialSource } from './models.ts';

/** Names the source that a session runs on: accounts and keys have fields of their own. */
export interface CredentialFields {
  credential_source: CredentialSource;
  subscription_provider?: string;
  subscription_account_id?: string;
  byok_key_id?: string;
}

export interface PreviewSwitchRequest extends CredentialFields {
  session_id: string;
  model: string;
  reasoning_effort?: EffortLevel;
}

/** What a switch would do: the answer of `session.PreviewSwitchModel`. */
export interface SwitchPreview {
  compact_needed?: boolean;
  effective_effort?: string;
  used_tokens?: number;
  target_context_window?: number;
}

export interface SwitchModelRequest extends PreviewSwitchRequest {
  confirm_compact: boolean;
  resume_paused?: true;
}
