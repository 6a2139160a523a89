/*
 * Reads and changes workspaces, and holds the tables of cloud servers and subscriptions, both
 * keyed by workspace id and also written by the order book. The handlers start with
 * `ownWorkspace`, which finds the workspace and refuses one that the user doesn't own. A change of
 * admin access reaches the server late: it is kept in the server's row as a report with a time,
 * and `reportedBy` merges it in on reading once that time has come, without a timer.
 */
import { HARNESS_IDS } from '@qd/contracts/common.ts';
import type { SubscriptionDetail } from '@qd/contracts/billing.ts';
import type { Workspace as WorkspaceRecord, WorkspaceSettings } from '@qd/contracts/workspace.ts';
import { capabilitiesOf } from '../capabilities.ts';
import {
  owns,
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Owner,
  type Params,
} from '../operation.ts';
import { invalid, readFlag, readInteger, readText } from '../params.ts';
import { workspaceOf } from '../people.ts';
import { regionOf } from '../regions.ts';
import { defineTable, type Workspace } from '../state.ts';

/** The user's cloud server. */
export interface Environment {
  state: 'running' | 'provisioning' | 'replacing' | 'retained' | 'failed' | 'deleted';
  pending_operation?: { kind: string; started_at?: string };
  provision_phase?: string;
  failure_reason?: string;
  egress_ip?: string;
  storage?: { used_bytes: number; total_bytes: number };
  vm_admin_state?: 'on' | 'off';
  vm_admin_reported_at?: string;
  /** What the server reports from a time on. */
  next_admin_report?: { vm_admin_state: 'on' | 'off'; vm_admin_reported_at: string };
}

export const environments = defineTable<Environment>('environments');

/** What pays for a workspace. The plan itself is looked up. */
export type Subscription = Omit<SubscriptionDetail, 'plan'>;

export const subscriptions = defineTable<Subscription>('subscriptions');

const MAX_NAME_LENGTH = 64;
const REPORT_MS = 3_000;

/** A workspace with what runs for it. */
export const workspaceHandlers = {
  'workspace.Get': (params, context) => shownWorkspace(ownWorkspace(params, context)),

  'workspace.UpdateSettings'(params, context) {
    const workspace = ownWorkspace(params, context);
    // The name lives on the workspace itself and the rest under `settings`, so they part here. A
    // bad field throws at this point, before anything is stored.
    const { name, ...settings } = readSettings(params);
    const changed = {
      ...workspace,
      ...(name !== undefined && { name }),
      settings: { ...workspace.settings, ...settings },
    };
    context.state.workspaces.set(workspace.workspace_id, changed);
    // False is a change too, so the check is for undefined and not for truth.
    if (settings.vm_admin_enabled !== undefined) {
      applyAdminAccess(workspace.workspace_id, settings.vm_admin_enabled, context);
    }
    return shownWorkspace(changed);
  },

  'lifecycle.GetEnvironment'(params, context) {
    const { workspace_id, region } = ownWorkspace(params, context);
    // The row may hold a report that isn't due yet. `reportedBy` takes it out, so the answer never
    // shows what is still to come.
    const environment = reportedBy(environments(context.state).get(workspace_id), context);
    if (!environment) throw new ServiceError('NOT_FOUND');
    const { geo_id, city } = regionOf(region);
    return {
      ...environment,
      region,
      region_display: city[context.language],
      geo: geo_id,
      harness_capabilities: Object.fromEntries(
        HARNESS_IDS.map((harness) => [harness, capabilitiesOf(harness)]),
      ),
    };
  },
} satisfies OperationHandlers;

/** A server takes over a setting with its next report. */
function applyAdminAccess(workspaceId: string, isOn: boolean, context: Owner): void {
  // An earlier report that is due becomes part of the row here, and one that isn't is dropped.
  // Turned off at 0 s and on again at 1 s, the server never reports off, and its next report comes
  // at 4 s.
  const environment = reportedBy(environments(context.state).get(workspaceId), context);
  if (!environment) return;
  const next_admin_report = {
    vm_admin_state: isOn ? 'on' : 'off',
    vm_admin_reported_at: new Date(context.state.now() + REPORT_MS).toISOString(),
  } as const;
  environments(context.state).set(workspaceId, { ...environment, next_admin_report });
}

function reportedBy(environment: Environment | undefined, { state }: Owner) {
  const { next_admin_report: report, ...known } = environment ?? {};
  if (!environment || !report) return environment;
  // The exact time counts as reported. The merged row is only returned, not stored, so each read
  // works it out again until a later change writes it.
  const hasReported = Date.parse(report.vm_admin_reported_at) <= state.now();
  return { ...(known as Environment), ...(hasReported && report) };
}

/**
 * Inside the service the owner is `user_id`; callers get it as `owner_user_id`.
 */
function shownWorkspace({ user_id, ...workspace }: Workspace): WorkspaceRecord {
  return { ...workspace, owner_user_id: user_id };
}

/** The fields that are to change; others stay as they are. */
function readSettings(params: Params): WorkspaceSettings & { name?: string } {
  const settings = (params.settings ?? {}) as Params;
  // The name is trimmed before it is checked and stored, so spaces alone are refused as empty, and
  // the limit of 64 applies to what is left.
  const name = readText(settings, 'name')?.trim();
  const auto_archive_days = readInteger(settings, 'auto_archive_days');
  const vm_admin_enabled = readFlag(settings, 'vm_admin_enabled');
  if (name === '' || (name && name.length > MAX_NAME_LENGTH)) throw invalid('name');
  if (auto_archive_days !== undefined && auto_archive_days < 0) throw invalid('auto_archive_days');
  // Absent fields are left out rather than set to undefined, since the caller spreads this over
  // the old settings and an undefined would wipe a value.
  return {
    ...(name !== undefined && { name }),
    ...(auto_archive_days !== undefined && { auto_archive_days }),
    ...(vm_admin_enabled !== undefined && { vm_admin_enabled }),
  };
}

/** Whether the user has paid for what runs on the platform. */
export function hasPlan({ state, user }: Owner): boolean {
  const { workspace_id = '' } = workspaceOf(state, user) ?? {};
  const isRunnable = subscriptions(state).get(workspace_id)?.plus?.runnable === true;
  // A plan that was just paid for has `runnable` false until its server is set up, so it doesn't
  // count before then.
  return isRunnable && !state.settings.planMissing;
}

/** What happens on the cloud server needs one that runs. */
export function requireServer(workspaceId: string, { state }: Owner): void {
  // A workspace without any server fails here too, as its state is undefined.
  if (environments(state).get(workspaceId)?.state !== 'running') {
    throw new ServiceError('ENV_NOT_READY');
  }
}

/** The workspace that the call names, else the user's own. */
export function ownWorkspace(params: Params, context: CallContext): Workspace {
  const { state, user } = context;
  const id = readText(params, 'workspace_id');
  const workspace = id === undefined ? workspaceOf(state, user) : state.workspaces.get(id);
  // An unknown id and someone else's workspace give the same error, so the answer doesn't tell
  // which ids exist.
  if (!workspace || !owns(context, workspace.workspace_id)) throw new ServiceError('NOT_FOUND');
  return workspace;
}
