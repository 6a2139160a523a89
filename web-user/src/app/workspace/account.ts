import type { User, Workspace } from '@qd/contracts/workspace.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';

export interface Account {
  user: User;
  workspace: Workspace;
}

export type AccountLoader = ReturnType<typeof createAccountLoader>;

export function createAccountLoader(call: ApiClient['call']) {
  let last: Account | undefined;

  /** What was known at the last visit, as if it had just been loaded. */
  function recall({ user, workspace }: Account): void {
    last ??= { user, workspace };
  }

  /** Gives the same object as before while nothing has changed. */
  async function load(): Promise<Account> {
    const account = await loadAccount(call);
    if (!last || !deepEqual(account, last)) last = account;
    return last;
  }

  return { recall, load };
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
