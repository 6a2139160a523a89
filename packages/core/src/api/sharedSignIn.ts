import { abortable } from '../abortable.ts';
import type { ApiAuth, KelvaneToken, RefreshCause } from '../platform/auth.ts';
import type { AbortSignalLike } from '../runtime.ts';

/** How the sign-in stood when an attempt of a call began. */
export interface SignInMark {
  readonly renewals: number;
  readonly refusals: number;
}

/**
 * What all calls of one client share of the sign-in: calls that are refused together cause one
 * refresh, and if that fails, one notice to the owner.
 */
export function createSharedSignIn(auth: ApiAuth) {
  // Refreshes that succeeded and that failed. An attempt that began before the latest one needs
  // none of its own.
  let renewals = 0;
  let refusals = 0;
  let refreshing: Promise<boolean> | undefined;
  let isLossTold = false;
  /** Rises whenever another user may have signed in. */
  let identity = 0;
  let lastAccessToken: string | undefined;

  function changeIdentity(): void {
    identity += 1;
    isLossTold = false;
  }
  auth.onChange?.(changeIdentity);

  async function refresh(token: KelvaneToken | null, cause?: RefreshCause): Promise<boolean> {
    let isRenewed = false;
    try {
      isRenewed = await auth.refresh(token, cause);
    } catch {
      // To the calls that wait, a refresh that fails is one that was refused.
    }
    if (isRenewed) {
      renewals += 1;
      isLossTold = false;
    } else {
      refusals += 1;
    }
    return isRenewed;
  }

  function tellLoss(): void {
    if (isLossTold) return;
    isLossTold = true;
    auth.onUnauthenticated();
  }

  return {
    mark: (): SignInMark => ({ renewals, refusals }),

    /** Differs between calls that may not share an answer. */
    key: () => `${identity}:${renewals}`,

    /** Another one whenever another user may have signed in. */
    user: () => identity,

    /** The token to send; null where cookies carry the sign-in or nobody is signed in. */
    async token(signal: AbortSignalLike | undefined): Promise<KelvaneToken | null> {
      if (auth.mode === 'cookie') return null;
      const token = await abortable(auth.getToken(), signal);
      const accessToken = token?.access_token;
      if (accessToken) {
        if (lastAccessToken && lastAccessToken !== accessToken) changeIdentity();
        lastAccessToken = accessToken;
      }
      return token;
    },

    /** Whether a call that was refused for its sign-in can be sent again. */
    async renew(
      mark: SignInMark,
      token: KelvaneToken | null,
      cause: RefreshCause | undefined,
      signal: AbortSignalLike | undefined,
    ): Promise<boolean> {
      if (renewals !== mark.renewals) return true;
      if (isLossTold && refusals !== mark.refusals) return false;

      refreshing ??= refresh(token, cause).finally(() => {
        refreshing = undefined;
      });
      return abortable(refreshing, signal);
    },

    tellLoss,

    /** An answer arrived, so a later loss is news again. */
    confirm(): void {
      isLossTold = false;
    },
  };
}
