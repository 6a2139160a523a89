import { createApiClient, type ApiClient } from '@qd/core/api/client.ts';
import type { ApiAuth, KelvaneToken } from '@qd/core/platform/auth.ts';
import type { HttpTransport } from '@qd/core/runtime.ts';
import { useSystemNetwork } from '@qd/shell/browser/network/network.ts';
import type { Emit } from './protocol.ts';
import { scheduler } from './scheduler.ts';

/** One user's sign-in. The token comes from the host and stays in memory. */
export interface SignIn extends ApiAuth {
  readonly token: KelvaneToken;
  /** The host has handed over another one. */
  renew: (token: KelvaneToken) => void;
  /** The user has signed out: nobody waits for a token any longer. */
  end: () => void;
}

/** A host that is offline hands over no token for now; the call that waits fails then. */
const RENEWAL_TIMEOUT_MS = 20_000;
const REQUEST_TIMEOUT_MS = 20_000;

export function createSignIn(first: KelvaneToken, emit: Emit): SignIn {
  let token = first;
  const waiting = new Set<(isRenewed: boolean) => void>();

  function settle(isRenewed: boolean): void {
    for (const resolve of waiting) resolve(isRenewed);
    waiting.clear();
  }

  return {
    mode: 'token',
    get token() {
      return token;
    },
    getToken: () => Promise.resolve(token),
    async refresh(failed) {
      if (failed && failed.access_token !== token.access_token) return true;
      const { promise, resolve } = Promise.withResolvers<boolean>();
      waiting.add(resolve);
      emit('auth.required', {});
      const timer = setTimeout(() => resolve(false), RENEWAL_TIMEOUT_MS);
      return promise.finally(() => {
        clearTimeout(timer);
        waiting.delete(resolve);
      });
    },
    onUnauthenticated() {},
    renew(next) {
      token = next;
      settle(true);
    },
    end: () => settle(false),
  };
}

export function createApi(baseUrl: string, auth: ApiAuth): ApiClient {
  const http: HttpTransport = {
    async send({ method, url, headers, body }) {
      await systemNetwork();
      const signal = AbortSignal.timeout(REQUEST_TIMEOUT_MS);
      const response = await fetch(url, { method, headers, body, signal });
      return {
        status: response.status,
        headers: Object.fromEntries(response.headers),
        text: () => response.text(),
      };
    },
  };
  return createApiClient({
    runtime: { http, scheduler, randomId: () => crypto.randomUUID() },
    baseUrl,
    auth,
  });
}

let network: Promise<void> | undefined;

/** The system's proxy and certificates count from the first call on, where they can be read. */
export function systemNetwork(): Promise<void> {
  network ??= useSystemNetwork().catch((error: unknown) => console.error(error));
  return network;
}
