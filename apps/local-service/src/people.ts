import { randomUUID } from 'node:crypto';
import type { ServiceState, User, Workspace } from './state.ts';

/** Whom sign-in offers first; the sample projects are theirs. */
export const SAMPLE_EMAIL = 'lin@example.com';

const SAMPLE_NAMES: Record<string, string> = { [SAMPLE_EMAIL]: 'Lin Mei' };

/** The user with that address. Whoever signs in for the first time becomes one. */
export function userOf(state: ServiceState, email = SAMPLE_EMAIL): User {
  const known = [...state.users.values()].find((user) => user.email === email);
  if (known) return known;

  const user: User = {
    user_id: `u_${randomUUID()}`,
    display_name: SAMPLE_NAMES[email] ?? email.split('@')[0] ?? email,
    email,
    login_methods: ['email'],
  };
  state.users.set(user.user_id, user);
  return user;
}

export function workspaceOf(state: ServiceState, user: User): Workspace | undefined {
  return [...state.workspaces.values()].find(({ user_id }) => user_id === user.user_id);
}

/** The user's workspace, made at the first look at the account. */
export function ensureWorkspace(state: ServiceState, user: User): Workspace {
  const known = workspaceOf(state, user);
  if (known) return known;

  const workspace: Workspace = {
    workspace_id: `w_${randomUUID()}`,
    user_id: user.user_id,
    name: user.display_name,
    region: 'eu-central',
  };
  state.workspaces.set(workspace.workspace_id, workspace);
  return workspace;
}
