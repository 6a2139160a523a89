import { randomBytes, randomUUID } from 'node:crypto';
import type { ErrorCode } from '@qd/contracts/common.ts';
import type { SubscriptionAccount } from '@qd/contracts/models.ts';
import type { SubscriptionLogin } from '@qd/contracts/modelSources.ts';
import { languageOf } from '../http/answers.ts';
import { redirectTo, type Endpoint } from '../http/endpoint.ts';
import { isFromOtherPage } from '../http/origins.ts';
import { PROVIDERS } from '../modelCatalog.ts';
import { changeModelConfig } from '../modelChoices.ts';
import {
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Owner,
  type Params,
} from '../operation.ts';
import {
  changeSubscription,
  readAccountName,
  subscriptionOf,
  subscriptionsOf,
} from '../operations/subscriptions.ts';
import { ownWorkspace, requireServer } from '../operations/workspace.ts';
import { invalid, readText, requireText } from '../params.ts';
import type { ServiceState, User } from '../state.ts';
import { codePage, endPage, loginPage } from './pages.ts';

interface KeptLogin extends Omit<SubscriptionLogin, 'error'> {
  account_id: string;
  expires_at: string;
  provider: string;
  user: User;
  isNewAccount: boolean;
  /** What the user brings back from the page. */
  code: string;
  failure?: { zh: string; en: string };
}

const PAGE = '/console/subscription';
const LIFETIME_MS = 10 * 60_000;
const MAX_ACCOUNTS = 5;
/** Where a browser sign-in leads. Nobody answers there, so the address is copied. */
const CALLBACK = 'http://localhost:1455/auth/callback';
const ENDED = new Set(['succeeded', 'failed', 'expired', 'cancelled']);

const REFUSED = { zh: '登录被拒绝', en: 'The sign-in was refused.' };
const WRONG_CODE = { zh: '授权码不对', en: 'That isn’t the code from the page.' };

/**
 * Signing in to a subscription on the cloud server. The page stands for the provider's own, and the
 * user alone moves the sign-in on:
 *
 *   start → page ─ device code ───────────────→ succeeded
 *                ├ a code, or an address → app → succeeded
 *                └ refused ──────────────────→ failed
 */
export function createSubscriptionLogins(state: ServiceState) {
  const logins = new Map<string, KeptLogin>();

  const handlers = {
    'account.StartSubscriptionLogin'(params, context): SubscriptionLogin {
      const provider = requireText(params, 'provider');
      if (!Object.hasOwn(PROVIDERS, provider)) throw invalid('provider');
      if (params.accept_terms !== true) throw invalid('accept_terms');
      requireServer(ownWorkspace({}, context).workspace_id, context);
      if (provider === 'glm') throw refusal('INVALID_ARGUMENT', 'use_key_connect');

      const account = params.account_id ? subscriptionOf(params, context) : undefined;
      const running = [...logins.values()].find(
        (login) =>
          login.user.user_id === context.user.user_id &&
          login.provider === provider &&
          !ENDED.has(statusOf(login)),
      );
      // A second window finds the new account's sign-in that is under way.
      if (running?.isNewAccount && !account) return shown(running, context);
      if (running) throw refusal('CONFLICT', 'login_in_progress');

      const login = createLogin(provider, account, params, context);
      logins.set(login.login_id, login);
      return shown(login, context);
    },

    'account.GetSubscriptionLogin'(params, context): SubscriptionLogin {
      const login = loginOf(params, context);
      if (login.status === 'starting') {
        login.status = login.user_code ? 'awaiting_user' : 'awaiting_code';
      }
      return shown(login, context);
    },

    'account.SubmitSubscriptionLoginCode'(params, context): SubscriptionLogin {
      const login = loginOf(params, context);
      if (statusOf(login) !== 'awaiting_code') throw new ServiceError('CONFLICT');
      const text = requireText(params, 'code').trim();
      const isCallback = login.provider === 'chatgpt';
      if (text === (isCallback ? callbackOf(login) : login.code)) succeed(login);
      else if (isCallback) throw refusal('INVALID_ARGUMENT', 'invalid_callback');
      else login.failure = WRONG_CODE;
      return shown(login, context);
    },

    'account.CancelSubscriptionLogin'(params, context): void {
      const login = loginOf(params, context);
      if (!ENDED.has(statusOf(login))) login.status = 'cancelled';
    },
  } satisfies OperationHandlers;

  function createLogin(
    provider: string,
    account: SubscriptionAccount | undefined,
    params: Params,
    context: CallContext,
  ): KeptLogin {
    const { user, origin } = context;
    const ofProvider = subscriptionsOf(context).filter((one) => one.provider === provider);
    if (!account && ofProvider.length >= MAX_ACCOUNTS) {
      throw refusal('LIMIT_EXCEEDED', 'account_limit');
    }
    const wantedName = readText(params, 'name');
    const name = account ? account.name : wantedName && readAccountName(wantedName, context);
    const method = provider === 'chatgpt' ? (readText(params, 'method') ?? 'browser') : undefined;
    const isByDevice = provider === 'copilot' || method === 'device_code';
    const login_id = randomUUID();
    return {
      login_id,
      status: 'starting',
      ...(method && { method }),
      verification_url: `${origin}${PAGE}?login=${login_id}`,
      ...(isByDevice && { user_code: randomBytes(4).toString('hex').toUpperCase() }),
      expires_at: new Date(state.now() + LIFETIME_MS).toISOString(),
      account_id: account?.account_id ?? `sa_${randomUUID()}`,
      ...(name && { name }),
      provider,
      user,
      isNewAccount: !account,
      code: randomBytes(12).toString('base64url'),
    };
  }

  function loginOf(params: Params, { user }: Owner): KeptLogin {
    const login = logins.get(requireText(params, 'login_id'));
    if (login?.user.user_id !== user.user_id) throw new ServiceError('NOT_FOUND');
    return login;
  }

  function statusOf({ status, expires_at }: KeptLogin): string {
    return !ENDED.has(status) && Date.parse(expires_at) <= state.now() ? 'expired' : status;
  }

  function shown(login: KeptLogin, { language }: CallContext): SubscriptionLogin {
    const { provider: _p, user: _u, isNewAccount: _n, code: _c, failure, ...fields } = login;
    return { ...fields, status: statusOf(login), ...(failure && { error: failure[language] }) };
  }

  function succeed(login: KeptLogin): void {
    const { account_id, name, provider, user } = login;
    const owner = { state, user };
    login.status = 'succeeded';
    login.failure = undefined;
    if (!login.isNewAccount) {
      const renewed = { state: 'active', last_error: undefined, login_origin: undefined };
      changeSubscription(owner, account_id, renewed);
      return;
    }
    const accounts = subscriptionsOf(owner);
    const is_default = !accounts.some((account) => account.provider === provider);
    const account = { account_id, name, provider, state: 'active', is_default };
    changeModelConfig(owner, {
      subscriptions: [...accounts, { ...account, plan_label: 'Pro', account_hint: user.email }],
    });
  }

  const endpoint: Endpoint = (request, { pathname, searchParams: query }) => {
    if (request.method !== 'GET' || pathname !== PAGE) return undefined;
    const language = languageOf(request.headers);
    const login = logins.get(query.get('login') ?? '');
    if (!login || ENDED.has(statusOf(login))) return endPage('over', language);

    const { login_id, provider, user_code } = login;
    // A link on another site can't decide in the user's place.
    const decision = isFromOtherPage(request) ? null : query.get('decision');
    if (decision === 'refuse') {
      login.status = 'failed';
      login.failure = REFUSED;
      return endPage('refused', language);
    }
    const typed = query.get('code')?.trim().toUpperCase();
    if (!decision || (user_code && typed !== user_code)) {
      const name = PROVIDERS[provider]?.name ?? provider;
      const wantsCode = user_code !== undefined;
      const page = { loginId: login_id, name, wantsCode, isWrongCode: decision !== null };
      return loginPage(page, language);
    }
    if (user_code) {
      succeed(login);
      return endPage('signedIn', language);
    }
    return provider === 'chatgpt' ? redirectTo(callbackOf(login)) : codePage(login.code, language);
  };

  return { handlers, endpoint };
}

function callbackOf({ code, login_id }: KeptLogin): string {
  return `${CALLBACK}?${new URLSearchParams({ code, state: login_id })}`;
}

function refusal(code: ErrorCode, reason: string): ServiceError {
  return new ServiceError(code, undefined, { reason });
}
