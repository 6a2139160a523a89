/*
 * Sends the sign-in requests as JSON over POST and checks what comes back. The calls differ in
 * path, body and time limit but share `post`, which sorts failures into two kinds: `NetworkError`
 * when no answer of the gateway came through, `GatewayError` when one did. Callers rely on that
 * split: `rotate` in token custody signs out on a `GatewayError` of 400, 401 or 403, but merely
 * passes a `NetworkError` on. Token answers must also have the right shape before they are handed
 * out.
 */
import { BRAND } from '@qd/brand/brand.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { isRecord, parseJson } from '@qd/core/json.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Partition } from '@qd/shell/partition.ts';
import { tr } from '../i18n.ts';

export const CLIENT_ID = BRAND.desktop.loginClientId;

const OFFLINE: TextPair = {
  zh: '网络不通，请稍后重试',
  en: 'No network connection. Try again later.',
};

export interface GatewayTokens {
  access_token: string;
  refresh_token: string;
  /** Seconds. */
  expires_in: number;
}

export interface CodeGrant {
  code: string;
  code_verifier: string;
  redirect_uri: string;
  device_id: string;
}

/** The gateway answered with a refusal or a fault. */
export class GatewayError extends Error {
  override name = 'GatewayError';
  readonly status: number;
  readonly code: string | null;

  constructor(status: number, code: string | null) {
    // Without a code the brackets are left out: 502 gives `网关返回 502`.
    super(`网关返回 ${status}${code ? `（${code}）` : ''}`);
    this.status = status;
    this.code = code;
  }
}

export type Gateway = ReturnType<typeof createGateway>;

/** The sign-in gateway of the site. Calls fail with `GatewayError` or `NetworkError`. */
export function createGateway(options: { gatewayBase: string; fetch: Partition['fetch'] }) {
  async function post(path: string, timeoutMs: number, body: object, bearer?: string) {
    let response: Response;
    let text: string;
    try {
      response = await options.fetch(`${options.gatewayBase}/${path}`, {
        method: 'POST',
        headers: {
          'Content-Type': 'application/json',
          Accept: 'application/json',
          ...(bearer !== undefined && { Authorization: `Bearer ${bearer}` }),
        },
        body: JSON.stringify(body),
        signal: AbortSignal.timeout(timeoutMs),
      });
      // Reading the body belongs inside the `try`: a connection that breaks off halfway is a
      // network failure too.
      text = await response.text();
    } catch (cause) {
      throw new NetworkError(tr(OFFLINE), { cause });
    }

    const answer = parseJson(text);
    // This may be undefined when the body is no JSON. The shape checks of the callers catch that
    // and throw a plain `Error`.
    if (response.ok) return answer;
    const code = isRecord(answer) && typeof answer.error === 'string' ? answer.error : null;
    const error = new GatewayError(response.status, code);
    // A web page comes from a proxy or firewall on the way. The gateway itself has refused nothing, and
    // nobody may lose their sign-in for it.
    const isFromBetween = response.status < 500 && text !== '' && answer === undefined;
    // A 403 with an HTML page becomes a `NetworkError`. A 403 with a JSON body or an empty one,
    // and a 502 with any body, stay a `GatewayError`.
    throw isFromBetween ? new NetworkError(tr(OFFLINE), { cause: error }) : error;
  }

  return {
    async redeemCode(grant: CodeGrant): Promise<GatewayTokens> {
      const body = { grant_type: 'authorization_code', client_id: CLIENT_ID, ...grant };
      return gatewayTokenSet(await post('call/desktop/token', 30_000, body));
    },

    /** Voids the refresh token that it takes. */
    async refresh(refreshToken: string, deviceId: string): Promise<GatewayTokens> {
      const body = {
        grant_type: 'refresh_token',
        client_id: CLIENT_ID,
        refresh_token: refreshToken,
        device_id: deviceId,
      };
      return gatewayTokenSet(await post('call/desktop/token', 15_000, body));
    },

    /** The token for the service itself. */
    async exchange(accessToken: string): Promise<{ access_token: string; expires_in: number }> {
      const body = { audience: 'kelvane' };
      // The access token travels in the `Authorization` header, not in the body.
      const answer = await post('call/usr/kelvane/token', 10_000, body, accessToken);
      // The life must be above zero because token custody adds it to the uptime as it is, with no
      // lower bound.
      const isWhole =
        isRecord(answer) &&
        isFilled(answer.access_token) &&
        typeof answer.expires_in === 'number' &&
        answer.expires_in > 0;
      if (!isWhole) throw new Error('工作台令牌响应格式不对');
      return answer as unknown as { access_token: string; expires_in: number };
    },

    /** Never fails: a token that can't be revoked now expires by itself. */
    async revoke(refreshToken: string): Promise<void> {
      // Callers don't await this, so a failure that got out would become an unhandled rejection.
      await post('call/desktop/revoke', 5_000, { token: refreshToken }).catch(() => {});
    },
  };
}

/**
 * Any number passes as `expires_in`, even 0, since `adopt` in token custody raises it to at least
 * 30 seconds.
 */
function gatewayTokenSet(answer: unknown): GatewayTokens {
  const isWhole =
    isRecord(answer) &&
    isFilled(answer.access_token) &&
    isFilled(answer.refresh_token) &&
    typeof answer.expires_in === 'number';
  if (!isWhole) throw new Error('网关令牌响应格式不对');
  return answer as unknown as GatewayTokens;
}

function isFilled(value: unknown): boolean {
  return typeof value === 'string' && value !== '';
}
