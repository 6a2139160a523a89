import { HARNESS_IDS, type HarnessId } from '@qd/contracts/common.ts';
import type { HarnessCapabilities } from '@qd/contracts/capabilities.ts';

const USUAL: HarnessCapabilities = {
  supports_images: true,
  supports_file_attachments: true,
  supports_steer: true,
  supports_rewind: true,
  supports_native_fork: true,
  supports_side_chat: true,
  supports_subagent_stop: true,
  supports_local_exec: true,
};

/** What isn't named, an agent can't do. One scripted agent plays them all and keeps to it. */
const CAPABILITIES: Record<HarnessId, HarnessCapabilities> = {
  claude_code: { ...USUAL, supports_ultracode: true },
  codex: USUAL,
  opencode: {
    ...USUAL,
    supports_native_fork: false,
    supports_fork_context: true,
    supports_local_exec: false,
  },
  pi: { ...USUAL, supports_side_chat: false, supports_local_exec: false },
  hermes: { ...USUAL, supports_images: false, supports_local_exec: false },
  // Takes one message after the other, and nothing back.
  deepseek_dsh: {
    supports_images: true,
    supports_file_attachments: true,
    supports_local_exec: false,
  },
};

/** Sessions from before there was a choice have the first agent. */
export function capabilitiesOf(harness: string = HARNESS_IDS[0]): HarnessCapabilities {
  return Object.hasOwn(CAPABILITIES, harness) ? CAPABILITIES[harness as HarnessId] : {};
}

export function canFork(harness?: string): boolean {
  const { supports_native_fork, supports_fork_context } = capabilitiesOf(harness);
  return Boolean(supports_native_fork || supports_fork_context);
}
