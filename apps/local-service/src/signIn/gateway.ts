import type { Endpoint } from '../http/endpoint.ts';
import { readJsonBody } from '../http/jsonBody.ts';
import type { AuthorizationCodes } from './authorizationCodes.ts';
import type { SignIn, SignIns } from './signIns.ts';

export interface GatewayOptions {
  signIns: SignIns;
  codes: AuthorizationCodes;
}

const PREFIX = '/gateway/';

/** The sign-in gateway: trades codes for tokens and renews them. Only the desktop host calls it. */
export function createGateway({ signIns, codes }: GatewayOptions): Endpoint {
  const calls: Record<string, (fields: Fields, request: Request) => object> = {
    'call/desktop/token'(fields) {
      const signIn = fields.grant_type === 'refresh_token' ? renew(fields) : begin(fields);
      return {
        ...signIns.issueToken(signIn, 'gateway'),
        refresh_token: signIns.issueRefreshToken(signIn),
      };
    },
    'call/usr/kelvane/token'(_fields, request) {
      const token = request.headers.get('authorization')?.replace(/^Bearer /i, '') ?? '';
      const valid = signIns.readToken(token, 'gateway');
      if (!valid) throw new Refusal(401, 'invalid_token');
      return signIns.issueToken(valid.signIn, 'kelvane');
    },
    'call/desktop/revoke'({ token = '' }) {
      const signIn = signIns.ofRefreshToken(token);
      if (signIn) signIns.end(signIn);
      return {};
    },
  };

  function begin(fields: Fields): SignIn {
    const { code = '', code_verifier = '', redirect_uri = '', device_id = '' } = fields;
    const grant = codes.redeem({
      code,
      verifier: code_verifier,
      redirectUri: redirect_uri,
      deviceId: device_id,
    });
    if (!grant) throw new Refusal(400, 'invalid_grant');
    return signIns.start(grant.userId, grant.deviceId);
  }

  function renew({ refresh_token = '', device_id }: Fields): SignIn {
    const signIn = signIns.ofRefreshToken(refresh_token);
    if (!signIn || signIn.device_id !== device_id) throw new Refusal(400, 'invalid_grant');
    return signIn;
  }

  return async (request, { pathname }) => {
    const name = pathname.slice(PREFIX.length);
    const call = Object.hasOwn(calls, name) ? calls[name] : undefined;
    if (!call || !pathname.startsWith(PREFIX) || request.method !== 'POST') return undefined;

    try {
      return Response.json(call(await fieldsOf(request), request));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return Response.json({ error: error.message }, { status: error.status });
    }
  };
}

type Fields = Partial<Record<string, string>>;

class Refusal extends Error {
  override name = 'Refusal';
  readonly status: number;

  constructor(status: number, code: string) {
    super(code);
    this.status = status;
  }
}

async function fieldsOf(request: Request): Promise<Fields> {
  const body = await readJsonBody(request).catch(() => {
    throw new Refusal(400, 'invalid_request');
  });
  const texts = Object.entries(body).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  );
  return Object.fromEntries(texts);
}
