import type { Environment, User, Workspace } from '@qd/contracts/workspace.ts';
import { createContext, use } from 'react';
import type { PlanPurpose, PlanState } from './plan.ts';
import type { WaitingAction } from './waitingAction.ts';

/** The signed-in user's workspace, and what it runs on. */
export interface WorkspaceState {
  user: User;
  workspace: Workspace;
  /** The cloud server; null when the workspace has none. */
  env: Environment | null;
  /** It is what the last visit knew: the service has yet to say how the server is now. */
  isEnvRemembered?: boolean;
  reloadEnv: () => Promise<void>;
  reloadWorkspace: () => Promise<void>;
  /** The cloud server runs. */
  ready: boolean;
  /**
   * Whether what needs the cloud server may go on now. Otherwise the user is shown what is missing,
   * and either `run` is called when it is there, or `onGivenUp` when they don't wait for it.
   */
  requireVm: (run: () => void, options?: PlanPurpose & Pick<WaitingAction, 'onGivenUp'>) => boolean;
  provision: ProvisionWait;
  plan: PlanState;
}

/** What the screens show while an action waits for the cloud server. */
export interface ProvisionWait {
  /** The sheet that shows how far the server is. */
  sheet: boolean;
  /** The server has become ready while the sheet was open. */
  done: boolean;
  /** Gives up the waiting action; the server's setup goes on. */
  closeSheet: () => void;
  closeDone: () => void;
}

export const WorkspaceContext = createContext<WorkspaceState | null>(null);

export function useWorkspace(): WorkspaceState {
  const workspace = use(WorkspaceContext);
  if (!workspace) throw new Error('缺少 WorkspaceProvider');
  return workspace;
}

export function useOptionalWorkspace(): WorkspaceState | null {
  return use(WorkspaceContext);
}
