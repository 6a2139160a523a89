/*
 * Keeps one sidebar arrangement per workspace and lets its owner read it or change part of it. An
 * update is checked in full before anything is stored, then merged over what is held, stamped with
 * a new `updated_at`, saved and announced to the user. That stamp doubles as a version: a client
 * that sends back the one it knows is refused once somebody has written since.
 */
import type { SessionGroups, SidebarPrefs } from '@qd/contracts/sidebar.ts';
import { ServiceError, type OperationHandlers, type Params } from '../operation.ts';
import { invalid, readText } from '../params.ts';
import { defineTable } from '../state.ts';
import { ownWorkspace } from './workspace.ts';

const sidebarPrefs = defineTable<SidebarPrefs>('sidebarPrefs');

const MAX_GROUPS = 5000;

/** How a workspace's lists are arranged. */
export const sidebarPrefsHandlers = {
  'workspace.GetSidebarPrefs'(params, context): SidebarPrefs {
    const { workspace_id } = ownWorkspace(params, context);
    return sidebarPrefs(context.state).get(workspace_id) ?? { workspace_id };
  },

  'workspace.UpdateSidebarPrefs'(params, context): SidebarPrefs {
    const { state, user } = context;
    const { workspace_id } = ownWorkspace(params, context);
    const held = sidebarPrefs(state).get(workspace_id) ?? { workspace_id };
    // A field that is absent adds no key here, so the later spread leaves the held value alone. A
    // bad value throws at this point, before the table is touched.
    const changes = {
      ...(params.org !== undefined && { org: readOrg(params) }),
      ...(params.project_order !== undefined && { project_order: readOrder(params) }),
      ...(params.session_groups !== undefined && { session_groups: readGroups(params) }),
    };
    // The check is optional: without `updated_at` the change overwrites whatever is held. With
    // one, it must equal the held stamp exactly, so any stamp conflicts while nothing is stored
    // yet.
    const knownAt = readText(params, 'updated_at');
    if (knownAt !== undefined && knownAt !== held.updated_at) throw new ServiceError('CONFLICT');

    // Two changes within a millisecond must not look like one.
    const afterLast = Date.parse(held.updated_at ?? '') + 1 || 0;
    // If the held stamp and the clock are both at 1000 ms, this gives 1001. With nothing held,
    // parsing the empty text gives NaN, which becomes 0, and the clock wins.
    const updated_at = new Date(Math.max(state.now(), afterLast)).toISOString();
    const prefs = { ...held, ...changes, updated_at };
    sidebarPrefs(state).set(workspace_id, prefs);
    state.notifyUser(user.user_id, 'workspace.sidebar_prefs_changed', prefs);
    return prefs;
  },
} satisfies OperationHandlers;

function readOrg({ org }: Params): SidebarPrefs['org'] {
  if (org === 'project' || org === 'flat') return org;
  throw invalid('org');
}

function readOrder({ project_order }: Params): string[] {
  if (Array.isArray(project_order) && project_order.every(isName)) return project_order;
  throw invalid('project_order');
}

function readGroups({ session_groups }: Params): SessionGroups {
  const entries = Object.entries(session_groups ?? {});
  // Flattening the pairs checks keys and values by the same rule of 1 to 64 characters. Null
  // passes as an empty object and so clears the groups.
  if (entries.length > MAX_GROUPS || !entries.flat().every(isName)) throw invalid('session_groups');
  return Object.fromEntries(entries) as SessionGroups;
}

function isName(value: unknown): value is string {
  return typeof value === 'string' && value !== '' && value.length <= 64;
}
