import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import type { TextPair } from '@qd/core/text.ts';
import { tr } from '../i18n.ts';
import { GatewayError, type Gateway, type GatewayTokens } from './gateway.ts';
import { jwtUserId } from './jwt.ts';
import { SecretUnreadable, type SecretStore } from './secretStore.ts';

export interface TokenCustodyOptions {
  gateway: Gateway;
  store: SecretStore;
  deviceId: () => Promise<string>;
  /** A session has ended. */
  onEnd: () => void;
  log: (message: string) => void;
  /** How long tokens last is measured by this: the computer's time of day may be set meanwhile. */
  uptimeMs: () => number;
}

/** Nobody is signed in, or no longer the one for whom this was begun. */
export class SignedOut extends Error {
  override name = 'SignedOut';
}

/** The gateway refused this account a token, which ended the session. */
export class ExchangeRejected extends SignedOut {
  override name = 'ExchangeRejected';
  readonly status: number;

  constructor(status: number, options?: ErrorOptions) {
    super(`exchange rejected: ${status}`, options);
    this.status = status;
  }
}

/** A fresh sign-in whose refresh token can't be kept on this computer. */
export class SignInNotSaved extends Error {
  override name = 'SignInNotSaved';
}

/** A gateway access token counts as expired this long before it is. */
const GATEWAY_SKEW_MS = 30_000;
const MIN_GATEWAY_LIFE_S = 30;
const KELVANE_SKEW_MS = 60_000;
const EXCHANGE_ATTEMPTS = 4;

const texts = {
  noToken: {
    zh: '换取工作台令牌失败，请重试',
    en: 'Couldn’t get a session token. Please try again.',
  },
  notSaved: {
    zh: '本机登录凭据暂时无法保存，稍后重试',
    en: 'Couldn’t save your sign-in on this computer. Try again later.',
  },
} satisfies Record<string, TextPair>;

/** One sign-in, until it ends. Whatever arrives for one that is over finds it no longer current. */
interface Session {
  refreshToken: string;
  /** The store still lacks the refresh token. */
  isUnsaved: boolean;
  access: Held<string> | null;
  kelvane: Held<Omit<KelvaneToken, 'expires_at'>> | null;
  /** Shared by all who need the result. */
  rotation: Promise<string> | null;
  exchange: Promise<KelvaneToken> | null;
}

interface Held<Token> {
  token: Token;
  /** In the computer's uptime. */
  endMs: number;
}

export type TokenCustody = ReturnType<typeof createTokenCustody>;

/**
 * Keeps the refresh token of whoever is signed in and hands out what it buys:
 *
 *   refresh token ── rotate ──→ gateway access token ── exchange ──→ Kelvane token
 *   memory and disk             memory                               memory and callers
 *
 * The gateway takes a refresh token again only until the next one has been used, in case that got lost
 * on its way. Later it takes the use for theft, so the store must always hold the newest one.
 */
export function createTokenCustody(options: TokenCustodyOptions) {
  const { gateway, store, log, uptimeMs } = options;
  let session: Session | null = null;

  /** Whether a sign-in of an earlier run is still there. The next request for a token tries it. */
  async function restore(): Promise<boolean> {
    try {
      const refreshToken = await store.get();
      session = refreshToken === null ? null : sessionOf(refreshToken);
      log(session ? '[auth] 启动：已从本机恢复登录凭据' : '[auth] 启动：本机没有保存的登录凭据');
    } catch (error) {
      if (error instanceof SecretUnreadable) {
        log('[auth] 本机保存的登录凭据解不开（可能换了签名身份），按未登录处理并清掉');
        // The next start finds it unreadable again, and tries once more.
        await store.delete().catch(() => {});
      } else {
        log('[auth] 本机保存的登录凭据暂时读不了，本次按未登录处理');
      }
    }
    return session !== null;
  }

  /**
   * Signs in with fresh tokens, in place of whoever was, and answers whose they are. When it fails
   * or is aborted, nobody is signed in.
   */
  async function begin(tokens: GatewayTokens, signal: AbortSignal): Promise<string> {
    const own = sessionOf(tokens.refresh_token);
    session = own;
    try {
      if (!(await adopt(own, tokens))) throw new SignInNotSaved();
      const { user_id } = await kelvaneToken(own);
      signal.throwIfAborted();
      return user_id;
    } catch (error) {
      if (session === own) await end();
      throw error;
    }
  }

  /** Null when nobody is signed in. A forced one is fresh from the gateway. */
  async function getToken(isForced = false): Promise<KelvaneToken | null> {
    await retryUnsaved();
    if (!session) return null;
    if (isForced) session.kelvane = null;
    try {
      return await kelvaneToken(session);
    } catch (error) {
      if (error instanceof SignedOut) return null;
      throw error;
    }
  }

  /** Signs out here at once, and at the gateway in the background. */
  async function end(): Promise<void> {
    const refreshToken = session?.refreshToken;
    await forget();
    if (refreshToken !== undefined) void gateway.revoke(refreshToken);
  }

  async function forget(): Promise<void> {
    const wasSignedIn = session !== null;
    session = null;
    const deletion = store.delete().catch(() => log('[auth] 删除本机登录凭据失败'));
    if (wasSignedIn) options.onEnd();
    await deletion;
  }

  /** For the end of the run: a rotation under way has voided the token on disk. */
  async function persistUnsaved(): Promise<void> {
    await session?.rotation?.catch(() => {});
    await retryUnsaved();
  }

  async function retryUnsaved(): Promise<void> {
    // It stays unsaved, so the next call tries again.
    if (session?.isUnsaved) await save(session).catch(() => {});
  }

  async function save(own: Session): Promise<void> {
    const { refreshToken } = own;
    await store.set(refreshToken);
    if (own.refreshToken === refreshToken) own.isUnsaved = false;
  }

  async function kelvaneToken(own: Session): Promise<KelvaneToken> {
    if (own.kelvane && own.kelvane.endMs - KELVANE_SKEW_MS > uptimeMs())
      return handOut(own.kelvane);
    own.exchange ??= exchange(own).finally(() => {
      own.exchange = null;
    });
    return own.exchange;
  }

  async function exchange(own: Session): Promise<KelvaneToken> {
    let hasForcedRotation = false;
    for (let attempt = 1; attempt <= EXCHANGE_ATTEMPTS; attempt += 1) {
      const access = await gatewayAccess(own);
      try {
        const { access_token, expires_in } = await gateway.exchange(access);
        checkCurrent(own);
        const user_id = jwtUserId(access_token);
        if (user_id === undefined) throw new Error('工作台令牌缺少 user_id');
        const endMs = uptimeMs() + expires_in * 1000;
        own.kelvane = { token: { access_token, user_id }, endMs };
        return handOut(own.kelvane);
      } catch (error) {
        checkCurrent(own);
        if (!(error instanceof GatewayError)) throw error;
        if (error.status === 400 || error.status === 403) {
          log(`[auth] 换工作台令牌被拒：${errorSummary(error)}，按登出处理`);
          await end();
          throw new ExchangeRejected(error.status, { cause: error });
        }
        if (error.status !== 401) throw error;
      }

      // Another rotation may have replaced the refused token meanwhile: that proves nothing.
      if (own.access && own.access.token !== access) continue;
      if (hasForcedRotation) {
        log('[auth] 刚刷新的网关令牌换工作台令牌仍被拒（401），按登出处理');
        await forget();
        throw new SignedOut();
      }
      hasForcedRotation = true;
      own.access = null;
    }
    throw new Error(tr(texts.noToken));
  }

  /** Whoever gets the token compares its end with the computer's time of day, as that is now. */
  function handOut({ token, endMs }: NonNullable<Session['kelvane']>): KelvaneToken {
    return { ...token, expires_at: Date.now() + endMs - uptimeMs() };
  }

  async function gatewayAccess(own: Session): Promise<string> {
    checkCurrent(own);
    if (own.access && own.access.endMs - GATEWAY_SKEW_MS > uptimeMs()) return own.access.token;
    own.rotation ??= rotate(own).finally(() => {
      own.rotation = null;
    });
    const token = await own.rotation;
    checkCurrent(own);
    return token;
  }

  async function rotate(own: Session): Promise<string> {
    // A store that can't be written now couldn't take the new token either.
    await save(own).catch((cause: unknown) => {
      log('[auth] 轮换前探针写本机存储失败，本次不轮换');
      throw new Error(tr(texts.notSaved), { cause });
    });
    const deviceId = await options.deviceId();
    checkCurrent(own);

    let tokens: GatewayTokens;
    try {
      tokens = await gateway.refresh(own.refreshToken, deviceId);
    } catch (error) {
      checkCurrent(own);
      if (!(error instanceof GatewayError) || ![400, 401, 403].includes(error.status)) throw error;
      log(`[auth] 刷新登录被拒：${errorSummary(error)}，按登出处理`);
      await forget();
      throw new SignedOut(undefined, { cause: error });
    }
    if (session !== own) void gateway.revoke(tokens.refresh_token);
    checkCurrent(own);
    await adopt(own, tokens);
    return tokens.access_token;
  }

  /** Whether the store took the refresh token. If not, it is tried again at the next request. */
  async function adopt(own: Session, tokens: GatewayTokens): Promise<boolean> {
    const lifeMs = Math.max(tokens.expires_in, MIN_GATEWAY_LIFE_S) * 1000;
    own.access = { token: tokens.access_token, endMs: uptimeMs() + lifeMs };
    own.refreshToken = tokens.refresh_token;
    own.isUnsaved = true;
    try {
      await save(own);
      return true;
    } catch {
      log('[auth] 新的登录凭据没能写进本机存储，稍后重试');
      return false;
    }
  }

  function checkCurrent(own: Session): void {
    if (session !== own) throw new SignedOut();
  }

  return {
    get signedIn() {
      return session !== null;
    },
    restore,
    begin,
    getToken,
    end,
    persistUnsaved,
  };
}

/** For the log: never a token. */
export function errorSummary(error: unknown): string {
  if (error instanceof GatewayError) return [error.status, error.code].filter(Boolean).join(' ');
  return error instanceof Error && error.message ? error.message : 'unknown';
}

function sessionOf(refreshToken: string): Session {
  return {
    refreshToken,
    isUnsaved: false,
    access: null,
    kelvane: null,
    rotation: null,
    exchange: null,
  };
}
