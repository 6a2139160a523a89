// What agents ask the user: the answers, the dock above the composer, and what cards are made of.

export { areApprovalKeysQuiet, isHalfAnswered } from './approvalKeys.ts';
export { approvalsFeature } from './approvalsFeature.tsx';
export { ApprovalAsksMarker } from './dock/ApprovalDockHost.tsx';
export { useDelayedApprovals } from './revealDelay.ts';
export { useCardRequest } from './useCardRequest.ts';
export { useOpenRequests } from './useOpenRequests.ts';
export { approvalRowRenderers } from './row/approvalRowRenderers.tsx';
