import type { ReactNode } from 'react';
import type { PushToast } from '#kit/ui/index.ts';
import type { PlanPurpose, WorkspaceState } from '#app/workspace/index.ts';

/** What the sheets that make projects need from the shell they are opened in. */
export interface ProjectImportHost {
  workspaceId: string;
  requireVm: WorkspaceState['requireVm'];
  /** The service wants a plan first, and its sheet is open: the import goes on after the payment. */
  onPlanRequired: (intent: NonNullable<PlanPurpose['intent']>) => void;
  /** A card that says what the user can do about a refusal; null where there is none. */
  guidanceOf: (error: unknown) => ReactNode;
  /** Brings the lists up to date when a project was made, left half made, or removed again. */
  reloadProjects: () => Promise<void>;
  /** Leads to the new-task page of a project that is in the lists. */
  openProject: (projectId: string) => Promise<void>;
  /** Leads to the settings of GitHub, and back here; undefined where there are none. */
  onConnectGithub?: () => void;
  toast: PushToast;
  /** Keeps a copy of the project on this computer; undefined where that can't be. */
  syncLocalCopy?: (projectId: string) => Promise<unknown>;
}
