import { BRAND } from '@qd/brand/brand.ts';
import type { SignInResult } from '@qd/core/ipc/records.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Partition } from '@qd/shell/partition.ts';
import { tr } from '../i18n.ts';
import { uptimeMs } from '../uptime.ts';
import { CLIENT_ID, createGateway, type Gateway, type GatewayTokens } from './gateway.ts';
import { LoopbackFailure, startLoopback, type Loopback } from './loopback.ts';
import { createPkce, randomBase64Url } from './pkce.ts';
import type { SecretStore } from './secretStore.ts';
import {
  createTokenCustody,
  errorSummary,
  ExchangeRejected,
  SignInNotSaved,
  type TokenCustody,
} from './tokenCustody.ts';

/** The host's sign-in, as everything that needs a token sees it. */
export interface HostAuth {
  readonly signedIn: boolean;
  /** Call it once, at the start; everybody else waits for it. */
  restore: () => Promise<boolean>;
  startLogin: (provider?: LoginProvider) => Promise<SignInResult>;
  cancelLogin: () => void;
  /** Null when nobody is signed in. `isForced`: not the token that the service has refused. */
  getToken: (isForced?: boolean) => Promise<KelvaneToken | null>;
  signOut: () => Promise<void>;
  /** Call it at the end of every run. */
  persistUnsaved: () => Promise<void>;
}

export type LoginProvider = 'google' | 'email';

export interface DesktopAuthOptions {
  gatewayBase: string;
  consoleBase: string;
  deviceId: () => Promise<string>;
  deviceName: string;
  store: SecretStore;
  fetch: Partition['fetch'];
  /** Opens the system browser. */
  openExternal: (url: string) => Promise<void>;
  /** A sign-in is complete, or a session has ended. */
  onChange: (signedIn: boolean) => void;
  log?: (message: string) => void;
  uptimeMs?: () => number;
  platform?: NodeJS.Platform;
}

const texts = {
  failed: { zh: '登录失败，请重试', en: 'Sign-in failed. Please try again.' },
  noCallback: {
    zh: '无法在本机开启登录回调',
    en: 'Couldn’t start sign-in on this computer.',
  },
  noBrowser: { zh: '无法打开系统浏览器', en: 'Couldn’t open your browser.' },
  unfinished: {
    zh: '登录未完成，请重试',
    en: 'Sign-in didn’t finish. Please try again.',
  },
  noCode: {
    zh: '登录回调缺少授权码',
    en: 'Sign-in failed: the authorization code is missing.',
  },
  noKeychain: {
    zh: '无法在本机钥匙串保存登录状态，请检查钥匙串权限后重试',
    en: 'Couldn’t save your sign-in to the Keychain. Check Keychain access and try again.',
  },
  noStorage: {
    zh: '无法在这台电脑上安全保存登录状态，请重试',
    en: 'Couldn’t securely save your sign-in on this computer. Try again.',
  },
  noAccess: {
    zh: '这个账号没有开通工作台',
    en: `This account doesn’t have ${BRAND.productName.en} access.`,
  },
} satisfies Record<string, TextPair>;

const CANCELLED: SignInResult = { ok: false, reason: 'cancelled' };

/** Signs in through the system browser and looks after the tokens that come of it. */
export class DesktopAuth implements HostAuth {
  readonly #options: DesktopAuthOptions;
  readonly #gateway: Gateway;
  readonly #custody: TokenCustody;
  readonly #log: (message: string) => void;
  /** Aborting it ends the sign-in under way, wherever it stands. */
  #login = new AbortController();

  constructor(options: DesktopAuthOptions) {
    this.#options = options;
    this.#log = options.log ?? (() => {});
    this.#gateway = createGateway(options);
    this.#custody = createTokenCustody({
      gateway: this.#gateway,
      store: options.store,
      deviceId: options.deviceId,
      onEnd: () => options.onChange(false),
      log: this.#log,
      uptimeMs: options.uptimeMs ?? uptimeMs,
    });
  }

  get signedIn(): boolean {
    return this.#custody.signedIn;
  }

  restore(): Promise<boolean> {
    return this.#custody.restore();
  }

  getToken(isForced?: boolean): Promise<KelvaneToken | null> {
    return this.#custody.getToken(isForced);
  }

  persistUnsaved(): Promise<void> {
    return this.#custody.persistUnsaved();
  }

  async signOut(): Promise<void> {
    this.cancelLogin();
    if (this.signedIn) this.#log('[auth] 用户退出登录');
    await this.#custody.end();
  }

  cancelLogin(): void {
    this.#login.abort();
  }

  /** Answers when the browser has come back, the user has given up or ten minutes have passed. */
  async startLogin(provider?: LoginProvider): Promise<SignInResult> {
    this.cancelLogin();
    this.#login = new AbortController();
    const { signal } = this.#login;

    let loopback: Loopback;
    try {
      loopback = await startLoopback();
    } catch {
      return failed(texts.noCallback);
    }
    signal.addEventListener('abort', loopback.cancel);
    try {
      return await this.#signIn(loopback, signal, provider);
    } finally {
      loopback.cancel();
    }
  }

  async #signIn(
    loopback: Loopback,
    signal: AbortSignal,
    provider: LoginProvider | undefined,
  ): Promise<SignInResult> {
    const { redirectUri } = loopback;
    const { verifier, challenge } = createPkce();
    const state = randomBase64Url();
    const deviceId = await this.#options.deviceId();
    if (signal.aborted) return CANCELLED;

    const address = this.#consoleUrl('desktop-auth', {
      mode: 'browser',
      ...(provider === 'google' && { provider }),
      client_id: CLIENT_ID,
      redirect_uri: redirectUri,
      code_challenge: challenge,
      code_challenge_method: 'S256',
      state,
      device_id: deviceId,
      device_name: this.#options.deviceName,
      platform: 'macos',
    });
    // Before the browser opens, so that no callback comes too early.
    const callback = loopback.wait(state);
    try {
      // Some systems answer only when the browser has closed again.
      await Promise.race([callback, this.#options.openExternal(address).then(() => callback)]);
    } catch (error) {
      if (error instanceof LoopbackFailure) {
        return error.reason === 'timeout' ? { ok: false, reason: 'timeout' } : CANCELLED;
      }
      this.#log(`[auth] 无法打开系统浏览器：${error instanceof Error ? error.name : 'unknown'}`);
      return failed(texts.noBrowser);
    }

    const { params, finish } = await callback;
    const result = await this.#complete(params, signal, {
      code_verifier: verifier,
      redirect_uri: redirectUri,
      device_id: deviceId,
    });
    finish(this.#consoleUrl('desktop-auth/done', { result: doneResult(result) }));
    return result;
  }

  /** Turns the browser's callback into a session. */
  async #complete(
    params: URLSearchParams,
    signal: AbortSignal,
    grant: { code_verifier: string; redirect_uri: string; device_id: string },
  ): Promise<SignInResult> {
    const refusal = params.get('error');
    if (refusal === 'access_denied') return { ok: false, reason: 'denied' };
    if (refusal !== null) return failed(texts.unfinished);
    const code = params.get('code');
    if (code === null) return failed(texts.noCode);

    let tokens: GatewayTokens;
    try {
      tokens = await this.#gateway.redeemCode({ code, ...grant });
    } catch (error) {
      this.#log(`[auth] 登录换票失败：${errorSummary(error)}`);
      return signal.aborted ? CANCELLED : failed(texts.failed);
    }
    if (signal.aborted) {
      void this.#gateway.revoke(tokens.refresh_token);
      return CANCELLED;
    }

    let userId: string;
    try {
      userId = await this.#custody.begin(tokens, signal);
    } catch (error) {
      if (signal.aborted) return CANCELLED;
      if (error instanceof SignInNotSaved) return failed(this.#notSavedText());
      this.#log(`[auth] 登录后换工作台令牌失败：${errorSummary(error)}`);
      const isRefused = error instanceof ExchangeRejected && error.status === 403;
      return failed(isRefused ? texts.noAccess : texts.failed);
    }
    this.#log('[auth] 登录成功');
    this.#options.onChange(true);
    return { ok: true, userId };
  }

  #notSavedText(): TextPair {
    const { platform = process.platform } = this.#options;
    return platform === 'darwin' ? texts.noKeychain : texts.noStorage;
  }

  /** The browser's pages come in Chinese, whatever the app speaks. */
  #consoleUrl(page: string, fields: Record<string, string>): string {
    const query = new URLSearchParams({ ...fields, lang: 'zh' }).toString();
    return `${this.#options.consoleBase}/${page}?${query}`;
  }
}

function failed(message: TextPair): SignInResult {
  return { ok: false, reason: 'error', message: tr(message) };
}

function doneResult(result: SignInResult): 'success' | 'cancelled' | 'failed' {
  if (result.ok) return 'success';
  return result.reason === 'cancelled' || result.reason === 'denied' ? 'cancelled' : 'failed';
}
