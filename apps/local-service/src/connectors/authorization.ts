import type {
  ConnectorGrant,
  FinishConnectResponse,
  StartConnectResponse,
} from '@qd/contracts/connector.ts';
import { languageOf } from '../http/answers.ts';
import type { Endpoint } from '../http/endpoint.ts';
import { isFromOtherPage } from '../http/origins.ts';
import {
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { fillGithubAccount } from '../operations/connectors.ts';
import { readText, requireText } from '../params.ts';
import { createTickets } from '../signIn/tickets.ts';
import type { ServiceState, User } from '../state.ts';
import { connectorOf, GMAIL_SEND, type Connector } from './catalog.ts';
import { accountOf, connectAccount, grantsOf, type Connection } from './grants.ts';
import { consentPage, expiredPage, outcomes, resultPage } from './pages.ts';

export interface ConnectorAuthorizationOptions {
  state: ServiceState;
  /** The scheme of links that open the desktop app. Without one, its users go back by themselves. */
  appScheme?: string;
}

interface Attempt {
  connector: Connector;
  user: User;
  isFromApp: boolean;
  scopeTier?: ConnectorGrant['scope_tier'];
}

const PAGE = '/console/connect';
const ATTEMPT_MS = 10 * 60_000;
const FINISH_MS = 5 * 60_000;

/**
 * How an account is connected. The page stands for the one of the account's own service. The way back
 * to the app is a link, which may open another user's app, so that app has to finish the connection:
 *
 *   start → page ─ browser ──────→ connected
 *                └ app → finish ─→ connected
 */
export function createConnectorAuthorization({ state, appScheme }: ConnectorAuthorizationOptions) {
  const { now } = state;
  const attempts = createTickets<Attempt>({ now, lifetimeMs: ATTEMPT_MS });
  const consents = createTickets<{ user: User; connection: Connection }>({
    now,
    lifetimeMs: FINISH_MS,
  });

  function start(provider: string, params: Params, context: CallContext): StartConnectResponse {
    const connector = connectorOf(provider);
    if (!connector) throw new ServiceError('NOT_IMPLEMENTED');
    const attempt = attempts.issue({
      connector,
      user: context.user,
      isFromApp: requireText(params, 'client') === 'desktop' && appScheme !== undefined,
      scopeTier: readText(params, 'scope_tier'),
    });
    return {
      authorize_url: `${context.origin}${PAGE}?attempt=${attempt}`,
      expires_at: new Date(now() + ATTEMPT_MS).toISOString(),
    };
  }

  const handlers = {
    'connector.StartConnect': (params, context) =>
      start(requireText(params, 'provider'), params, context),
    'connector.StartGithubConnect': (params, context) => start('github', params, context),
    'connector.StartGmailConnect': (params, context) => start('gmail', params, context),

    'connector.FinishConnect'(params, { user }): FinishConnectResponse {
      const consent = consents.redeem(requireText(params, 'finish'));
      if (consent?.user.user_id !== user.user_id) throw new ServiceError('FORBIDDEN');
      const { provider } = consent.connection;
      return connect(user, consent.connection)
        ? { provider, status: 'connected' }
        : { provider, status: 'error', reason: 'account_mismatch' };
    },
  } satisfies OperationHandlers;

  const endpoint: Endpoint = (request, { pathname, searchParams: query }) => {
    if (request.method !== 'GET' || pathname !== PAGE) return undefined;
    const language = languageOf(request.headers);
    const ticket = query.get('attempt') ?? '';
    // A link on another site can't decide in the user's place.
    const decision = isFromOtherPage(request) ? null : query.get('decision');
    const attempt = decision ? attempts.redeem(ticket) : attempts.read(ticket);
    if (!attempt) return expiredPage(language);

    const { connector, user, isFromApp, scopeTier } = attempt;
    const { provider, name, scopes } = connector;
    if (!decision) {
      const canRefuseReading = scopeTier === 'read_send';
      const account = usualAccount(attempt);
      return consentPage(
        { attempt: ticket, name, email: user.email, account, canRefuseReading },
        language,
      );
    }
    if (decision === 'decline') {
      const appLink = isFromApp ? linkToApp(provider, outcomes.declined) : undefined;
      return resultPage({ result: 'declined', connector, appLink }, language);
    }

    const isSendingOnly = decision === 'sending' || scopeTier === 'send_only';
    const connection = {
      provider,
      account: query.get('account')?.trim() || usualAccount(attempt),
      scopes: isSendingOnly ? [GMAIL_SEND] : scopes,
      scopeTier,
    };
    if (isFromApp) {
      const finish = consents.issue({ user, connection });
      const appLink = linkToApp(provider, { status: 'pending', finish });
      return resultPage({ result: 'allowed', connector, appLink }, language);
    }
    const isConnected = connect(user, connection);
    return resultPage({ result: isConnected ? 'connected' : 'otherAccount', connector }, language);
  };

  function connect(user: User, connection: Connection): boolean {
    const isConnected = connectAccount({ state, user }, connection);
    const { provider, account } = connection;
    if (isConnected && provider === 'github') fillGithubAccount({ state, user }, account);
    return isConnected;
  }

  /** The account that is connected already, or was last; else one like the user's. */
  function usualAccount({ connector: { provider }, user }: Attempt): string {
    const grants = grantsOf({ state, user }, provider);
    const known = grants.find(({ status }) => status !== 'revoked') ?? grants[0];
    if (known) return accountOf(known);
    return provider === 'github' ? user.email.split('@')[0]! : user.email;
  }

  function linkToApp(provider: string, fields: Record<string, string>): string {
    const isOwnPath = provider === 'github' || provider === 'gmail';
    const path = isOwnPath ? provider : 'connector';
    const query = new URLSearchParams({ ...(!isOwnPath && { connector: provider }), ...fields });
    return `${appScheme}://oauth/${path}/callback?${query}`;
  }

  return { handlers, endpoint };
}
