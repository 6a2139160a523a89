// What the agents of a workspace can do, and what the user may therefore attach.

export { useAgentCapabilities, type LoadedCapabilities } from './useAgentCapabilities.ts';
export { useAttachmentSupport } from './useAttachmentSupport.ts';
