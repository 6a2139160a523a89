import type { Environment, Workspace } from '@qd/contracts/workspace.ts';
import type { TextPair } from '@qd/core/text.ts';
import { adminTexts as texts } from './adminTexts.ts';
import { vmAdminEnabled } from './vmAdmin.ts';

/** What is asked of the cloud server, and what it says. */
export interface AdminAccess {
  workspace: Workspace;
  /** Null without a cloud server, undefined while it isn't known whether there is one. */
  environment: Environment | null | undefined;
  /** The user has changed the setting, and the cloud server hasn't answered that yet. */
  wait?: AdminWait;
}

export interface AdminWait {
  /** When the cloud server had last reported by then. */
  reportedAt: string | undefined;
}

const OUTCOMES = ['on', 'off', 'failed'] as const;
export type AdminOutcome = (typeof OUTCOMES)[number];

/** The cloud server has yet to take over what is asked of it. */
export function isApplying({ workspace, environment, wait }: AdminAccess): boolean {
  if (!environment) return false;
  const { vm_admin_state: state, vm_admin_reported_at: reportedAt } = environment;
  switch (state) {
    case 'on':
    case 'off':
      return (state === 'on') !== vmAdminEnabled(workspace.settings);
    case 'failed':
      // A failure from before the change says nothing about it.
      return wait !== undefined && reportedAt === wait.reportedAt;
    case undefined:
      return wait !== undefined;
    default:
      return false;
  }
}

/** How a change ended that was waited for. */
export function outcomeOf({ wait, environment }: AdminAccess): AdminOutcome | undefined {
  return wait && OUTCOMES.find((outcome) => outcome === environment?.vm_admin_state);
}

export interface AdminStatus {
  text: TextPair;
  pill?: TextPair;
  tone?: 'info' | 'success' | 'neutral' | 'warning' | 'danger';
}

export function adminStatus(access: AdminAccess): AdminStatus {
  const { environment } = access;
  if (!environment) return { text: texts.noServer };
  if (isApplying(access)) return { text: texts.applyingSub, pill: texts.applying, tone: 'info' };

  const reported = environment.vm_admin_reported_at ? texts.reportedAt : texts.reported;
  switch (environment.vm_admin_state) {
    case 'failed':
      return { text: texts.failedSub, pill: texts.failed, tone: 'danger' };
    case 'unsupported':
      return { text: texts.unsupportedSub, pill: texts.unsupported, tone: 'warning' };
    case 'on':
      return { text: reported, pill: texts.on, tone: 'success' };
    case 'off':
      return { text: reported, pill: texts.off, tone: 'neutral' };
    default:
      return { text: texts.notReported };
  }
}

/** As in 09:05, on the user's clock. */
export function reportTimeText(at: string | undefined): string {
  if (!at) return '';
  const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;
  return new Date(at).toLocaleTimeString('en-US', clock);
}
