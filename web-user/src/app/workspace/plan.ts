import type { PlusSummary, SubscriptionDetail } from '@qd/contracts/billing.ts';

/** What the user wanted to do when the plan was found missing. */
export type PlanAction = 'project' | 'schedule';

/** The same with its details, so that it can go on after a payment on another page. */
export type PlanIntent =
  | { kind: 'github.import'; repos: readonly string[] }
  | { kind: 'schedule.create'; draft: { prompt: string } & Record<string, unknown> };

/** The Plus plan of the workspace, and the sheet that offers it. */
export interface PlanState {
  /** Null until it is loaded, and where the service knows no such plan. */
  summary: PlusSummary | null;
  /** There is a plan to be had, and nothing runs in the cloud without it. */
  gated: boolean;
  /** Known to pay for nothing. */
  unpaid: boolean;
  loaded: boolean;
  /** The sheet is open. */
  sheet: boolean;
  /** Why it was opened. */
  info: PlanSheetInfo | null;
  open: (options?: PlanSheetOptions) => void;
  /** What waits for the plan goes on waiting. */
  close: () => void;
  /** Tells the open sheet what the user wanted to do. */
  attach: (purpose: PlanPurpose) => void;
  /** Forgets what waits for the plan. */
  dropResume: () => void;
  reload: () => Promise<void>;
}

export interface PlanPurpose {
  action?: PlanAction;
  intent?: PlanIntent;
}

export interface PlanSheetInfo extends PlanPurpose {
  reason?: string;
  planId?: string;
}

export interface PlanSheetOptions extends PlanSheetInfo {
  /** Called once the plan allows it. */
  resume?: () => void;
  /** Called when it is dropped instead. */
  onGivenUp?: () => void;
}

export function isPlanGated(plus: PlusSummary | null | undefined): boolean {
  // A plan that is paid for and not yet active counts as there.
  return Boolean(plus && !plus.runnable && plus.state !== 'pending');
}

export function isUnpaid({ plus, subscription }: SubscriptionDetail): boolean {
  if (plus) return plus.state === 'none';
  return !subscription?.status || subscription.status === 'deleted';
}

export function intentAction({ kind }: PlanIntent): PlanAction {
  switch (kind) {
    case 'github.import':
      return 'project';
    case 'schedule.create':
      return 'schedule';
  }
}

/** The fields that are there; null without any. An intent that belongs to another action is left out. */
export function planSheetInfo({
  reason,
  planId,
  intent,
  action = intent && intentAction(intent),
}: PlanSheetInfo): PlanSheetInfo | null {
  const info: PlanSheetInfo = {
    ...(reason && { reason }),
    ...(planId && { planId }),
    ...(action && { action }),
    ...(intent && intentAction(intent) === action && { intent }),
  };
  return Object.keys(info).length > 0 ? info : null;
}
