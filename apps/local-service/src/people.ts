import { randomUUID } from 'node:crypto';
import { HOME_REGION } from './regions.ts';
import type { ServiceState, User, Workspace } from './state.ts';

/** Whom sign-in offers first: someone with a plan, a running server and projects. */
export const SAMPLE_USER: User = {
  user_id: 'u_lin',
  display_name: 'Lin Mei',
  email: 'lin@example.com',
  login_methods: ['google', 'email'],
  features: ['local_exec'],
};

/** The user with that address. Whoever signs in for the first time becomes one. */
export function userOf(state: ServiceState, email = SAMPLE_USER.email): User {
  const known = [...state.users.values()].find((user) => user.email === email);
  if (known) return known;

  const user: User = {
    user_id: `u_${randomUUID()}`,
    display_name: email.split('@')[0] ?? email,
    email,
    login_methods: ['email'],
    features: SAMPLE_USER.features,
  };
  state.users.set(user.user_id, user);
  return user;
}

/** The user's workspace, made at the first look at the account. */
export function ensureWorkspace(state: ServiceState, user: User): Workspace {
  const known = workspaceOf(state, user);
  if (known) return known;

  const workspace: Workspace = {
    workspace_id: `w_${randomUUID()}`,
    user_id: user.user_id,
    name: user.display_name,
    region: HOME_REGION.region,
    settings: { vm_admin_enabled: true },
  };
  state.workspaces.set(workspace.workspace_id, workspace);
  return workspace;
}

export function workspaceOf(state: ServiceState, { user_id }: User): Workspace | undefined {
  return [...state.workspaces.values()].find((workspace) => workspace.user_id === user_id);
}
