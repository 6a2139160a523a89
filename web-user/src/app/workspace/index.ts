// The signed-in user's workspace, as every screen sees it.

export { isChanging, isProvisioning } from './environment.ts';
export { envStatusBadge, type EnvStatusBadge } from './envStatusBadge.ts';
export type { PlanAction, PlanIntent, PlanPurpose, PlanState } from './plan.ts';
export { intentAction } from './plan.ts';
export { userDisplayName, userInitial } from './userNames.ts';
export { useOptionalWorkspace, useWorkspace, type WorkspaceState } from './workspaceContext.ts';
export { AppWorkspaceProvider, WorkspaceProvider } from './WorkspaceProvider.tsx';
