import type { OperationHandlers } from '../operation.ts';
import { ensureWorkspace } from '../people.ts';

export const accountHandlers: OperationHandlers = {
  'account.GetMe'(_params, { state, user }) {
    ensureWorkspace(state, user);
    return user;
  },
};
