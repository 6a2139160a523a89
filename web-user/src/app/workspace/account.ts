import type { User, Workspace } from '@qd/contracts/workspace.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';

export interface Account {
  user: User;
  workspace: Workspace;
}

export async function loadAccount(call: ApiClient['call']): Promise<Account> {
  const user = call('account.GetMe', {});
  const workspace = call('workspace.Get', {}).catch(async (error: unknown) => {
    if (!isApiErrorCode(error, 'NOT_FOUND')) throw error;
    // The service makes a new user's workspace when it first looks at the account.
    await user;
    return call('workspace.Get', {});
  });
  const [loadedUser, loadedWorkspace] = await Promise.all([user, workspace]);
  return { user: loadedUser, workspace: loadedWorkspace };
}
