/*
 * Answers the calls that come without a user in their context: the desktop versions from the
 * settings, and a development token. For the token, an email leads to a user, the user to a new
 * sign-in, and the sign-in to the token.
 */
import type { AnonymousContext, OperationHandlers } from '../operation.ts';
import { readText } from '../params.ts';
import { userOf } from '../people.ts';
import type { SignIns } from '../signIn/signIns.ts';

/** What needs no sign-in. */
export const anonymousHandlers = (signIns: SignIns) =>
  ({
    'tenant.GetClientVersions'(_params, { state }) {
      const { minDesktopVersion: min_version, recommendedDesktopVersion: recommended_version } =
        state.settings;
      return { clients: [{ client: 'desktop', min_version, recommended_version }] };
    },

    /** A token without signing in, for tests and development pages. */
    'stubs.IssueDevToken'(params, { state }) {
      const { user_id } = userOf(state, readText(params, 'email'));
      const signIn = signIns.start(user_id, readText(params, 'device_id'));
      const token = signIns.issueToken(signIn, 'kelvane');
      // `expires_in` is in seconds and the clock in milliseconds: 3600 at 1,000,000 gives
      // 4,600,000.
      return { ...token, expires_at: state.now() + token.expires_in * 1000, user_id };
    },
  }) satisfies OperationHandlers<AnonymousContext>;
