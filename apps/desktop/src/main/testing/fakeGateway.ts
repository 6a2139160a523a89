import { createHash } from 'node:crypto';
import type { Partition } from '@qd/shell/partition.ts';

export type GatewayCall = 'code' | 'refresh' | 'exchange' | 'revoke';

export interface FakeGateway {
  fetch: Partition['fetch'];
  /** Every call so far. */
  readonly calls: GatewayCall[];
  /** The refresh token that is good now; null when the sign-in has ended. */
  readonly refreshToken: string | null;
  /** The challenge that a code's verifier must match. */
  challenge: string;
  /** Seconds that a gateway access token lives. */
  accessLife: number;
  /** How the next calls of a kind fail: with a status, 0 for no network, or when all is done (`lost`). */
  failures: Partial<Record<GatewayCall, (number | 'lost')[]>>;
  /** Holds the answers of a kind, which has its effect at once. Returns what lets them go. */
  hold: (call: GatewayCall) => () => void;
}

/**
 * The sign-in gateway as it behaves: a refresh token is good until the next one has been used, and
 * whoever uses an older one loses the whole sign-in.
 */
export function createFakeGateway(): FakeGateway {
  const calls: GatewayCall[] = [];
  const holds = new Map<GatewayCall, Promise<void>>();
  let refreshToken: string | null = null;
  /** What the one above was got with. */
  let usedToken: string | null = null;
  let access = '';
  let lastId = 0;

  function issue(): Response {
    lastId += 1;
    refreshToken = `refresh-${lastId}`;
    access = `access-${lastId}`;
    return Response.json({
      access_token: access,
      refresh_token: refreshToken,
      expires_in: gateway.accessLife,
    });
  }

  function refuse(status: number): Response {
    return Response.json({ error: 'invalid_grant' }, { status });
  }

  const answers: Record<GatewayCall, (body: Record<string, string>, bearer: string) => Response> = {
    code({ code_verifier = '' }) {
      const challenge = createHash('sha256').update(code_verifier).digest('base64url');
      return challenge === gateway.challenge ? issue() : refuse(400);
    },
    refresh({ refresh_token }) {
      if (refresh_token === refreshToken || refresh_token === usedToken) {
        usedToken = refresh_token ?? null;
        return issue();
      }
      refreshToken = usedToken = null;
      return refuse(400);
    },
    exchange(_body, bearer) {
      if (bearer !== `Bearer ${access}`) return refuse(401);
      lastId += 1;
      const claims = Buffer.from(JSON.stringify({ user_id: 'u1' })).toString('base64url');
      return Response.json({ access_token: `h.${claims}.${lastId}`, expires_in: 600 });
    },
    revoke({ token }) {
      if (token === refreshToken) refreshToken = null;
      return Response.json({});
    },
  };

  const gateway: FakeGateway = {
    async fetch(url, options) {
      const body = JSON.parse(options?.body as string) as Record<string, string>;
      const call = callOf(String(url), body);
      calls.push(call);
      const failure = gateway.failures[call]?.shift();
      if (failure === 0) throw new TypeError('fetch failed');
      const bearer = new Headers(options?.headers).get('authorization') ?? '';
      const answer = typeof failure === 'number' ? refuse(failure) : answers[call](body, bearer);
      if (failure === 'lost') throw new TypeError('fetch failed');
      await holds.get(call);
      return answer;
    },
    calls,
    get refreshToken() {
      return refreshToken;
    },
    challenge: '',
    accessLife: 3600,
    failures: {},
    hold(call) {
      const { promise, resolve } = Promise.withResolvers<void>();
      holds.set(call, promise);
      return () => {
        holds.delete(call);
        resolve();
      };
    },
  };
  return gateway;
}

function callOf(url: string, { grant_type }: Record<string, string>): GatewayCall {
  switch (url.slice('https://gateway.test/'.length)) {
    case 'call/desktop/token':
      return grant_type === 'refresh_token' ? 'refresh' : 'code';
    case 'call/usr/kelvane/token':
      return 'exchange';
    case 'call/desktop/revoke':
      return 'revoke';
    default:
      throw new Error(`The gateway has no ${url}`);
  }
}
