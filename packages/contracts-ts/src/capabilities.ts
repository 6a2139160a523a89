/** What the workspace's cloud server lets one agent do: of `catalog.GetEffectiveCapabilities`. */
export interface EffectiveCapabilities {
  harness: string;
  /** False until the cloud server has told. */
  reported?: boolean;
  capabilities?: HarnessCapabilities;
}

/** What isn't there isn't supported, but for `supports_local_exec`: older services don't tell it. */
export interface HarnessCapabilities {
  supports_images?: boolean;
  supports_file_attachments?: boolean;
  supports_steer?: boolean;
  supports_ultracode?: boolean;
  supports_rewind?: boolean;
  supports_native_fork?: boolean;
  supports_fork_context?: boolean;
  supports_side_chat?: boolean;
  supports_video_overview?: boolean;
  supports_subagent_stop?: boolean;
  supports_local_exec?: boolean;
}
