// What the agents of a workspace can do, and what the user may therefore attach.

export type { AgentCapabilities } from './harnessCapabilities.ts';
export { useAgentCapabilities, type LoadedCapabilities } from './useAgentCapabilities.ts';
export { useAttachmentSupport, type AttachmentSupport } from './useAttachmentSupport.ts';
