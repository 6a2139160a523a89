import type { EffectiveCapabilities } from '@qd/contracts/capabilities.ts';

/** What the interface may offer for an agent. */
export interface AgentCapabilities {
  supports_images: boolean;
  supports_steer: boolean;
  supports_ultracode: boolean;
  supports_rewind: boolean;
  supports_file_attachments: boolean;
  supports_fork: boolean;
  supports_side_chat: boolean;
  supports_video_overview: boolean;
  supports_subagent_stop?: true;
  /** Absent when the service doesn't tell; it then decides by itself. */
  supports_local_exec?: boolean;
}

export const NO_CAPABILITIES: AgentCapabilities = {
  supports_images: false,
  supports_steer: false,
  supports_ultracode: false,
  supports_rewind: false,
  supports_file_attachments: false,
  supports_fork: false,
  supports_side_chat: false,
  supports_video_overview: false,
};

export function harnessCapabilities(
  items: readonly EffectiveCapabilities[] | undefined,
  harness: string | undefined,
): AgentCapabilities {
  const capabilities = capabilitiesOf(items, harness)?.capabilities;
  if (!capabilities) return NO_CAPABILITIES;

  const { supports_local_exec } = capabilities;
  return {
    supports_images: capabilities.supports_images === true,
    supports_steer: capabilities.supports_steer === true,
    supports_ultracode: capabilities.supports_ultracode === true,
    supports_rewind: capabilities.supports_rewind === true,
    supports_file_attachments: capabilities.supports_file_attachments === true,
    supports_fork:
      capabilities.supports_native_fork === true || capabilities.supports_fork_context === true,
    supports_side_chat: capabilities.supports_side_chat === true,
    supports_video_overview: capabilities.supports_video_overview === true,
    ...(capabilities.supports_subagent_stop === true && { supports_subagent_stop: true }),
    ...(typeof supports_local_exec === 'boolean' && { supports_local_exec }),
  };
}

export function capabilitiesOf(
  items: readonly EffectiveCapabilities[] | undefined,
  harness: string | undefined,
): EffectiveCapabilities | undefined {
  return harness ? items?.find((item) => item.harness === harness) : undefined;
}
