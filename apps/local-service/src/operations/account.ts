import type { AnonymousContext, OperationHandlers } from '../operation.ts';
import { readText } from '../params.ts';
import { ensureWorkspace, userOf } from '../people.ts';
import type { SignIns } from '../signIns.ts';

export const accountHandlers: OperationHandlers = {
  'account.GetMe'(_params, { state, user }) {
    ensureWorkspace(state, user);
    return user;
  },
};

/** A token without signing in, for tests and development pages. */
export const devTokenHandlers = (signIns: SignIns): OperationHandlers<AnonymousContext> => ({
  'stubs.IssueDevToken'(params, { state }) {
    const user = userOf(state, readText(params, 'email'));
    const signIn = signIns.start(user.user_id, readText(params, 'device_id'));
    const token = signIns.issueToken(signIn, 'kelvane');
    return {
      ...token,
      expires_at: state.now() + token.expires_in * 1000,
      user_id: user.user_id,
    };
  },
});
