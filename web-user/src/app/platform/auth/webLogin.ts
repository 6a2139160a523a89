import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { webSiteConfig, withBrand } from '#kit/text/brand.ts';

const { login } = webSiteConfig();

/** Leaves the interface for another page, in the same window. */
export const pageNavigator = { assign: (url: string): void => window.location.assign(url) };

/** The service's sign-in page, which returns to the given address afterwards. */
export function webLoginUrl(returnTo: string, baseUrl = ''): string {
  return `${baseUrl}/auth/v1/${login.idp}/login?return_to=${encodeURIComponent(returnTo)}`;
}

/**
 * The address that a sign-in returns to: the page's route, or on the sign-in page the route that
 * led there.
 */
export function loginReturnPath(): string {
  const route = window.location.hash.slice(1) || '/';
  return `/#${route === '/login' ? routeBeforeLogin() : route}`;
}

function routeBeforeLogin(): string {
  // The router keeps the state of a route under `usr`.
  const from: unknown = window.history.state?.usr?.from;
  return typeof from === 'string' && from.startsWith('/') && from !== '/login' ? from : '/';
}

const sharedErrorTexts = {
  invalid_state: {
    zh: '登录请求已失效或已使用过，请重新登录。',
    en: 'This sign-in request is no longer valid or was already used. Please sign in again.',
  },
  expired: {
    zh: '登录请求超过 10 分钟已过期，请重新登录。',
    en: 'This sign-in request expired after 10 minutes. Please sign in again.',
  },
  exchange_failed: {
    zh: '登录未完成：换取工作台凭证失败，请稍后重试。',
    en: 'Sign-in was not completed: could not obtain kelvane credentials. Please try again later.',
  },
} satisfies Record<string, TextPair>;

const brandErrorTexts: Record<string, TextPair> = withBrand({
  ...sharedErrorTexts,
  access_denied: {
    zh: '你取消了 {brand} 授权，可以重新登录。',
    en: 'You cancelled the {brand} authorization. You can sign in again.',
  },
  user_banned: {
    zh: '该 {brand} 账号已被封禁，无法登录。',
    en: 'This {brand} account has been suspended and cannot sign in.',
  },
  unavailable: {
    zh: '{brand} 登录服务暂时不可用，请稍后重试。',
    en: '{brand} sign-in is temporarily unavailable. Please try again later.',
  },
});

const GOOGLE_DISABLED: TextPair = {
  zh: '该 Google 账号已被停用，请联系客服',
  en: 'This Google account has been disabled. Please contact support.',
};

const googleErrorTexts: Record<string, TextPair> = {
  ...sharedErrorTexts,
  access_denied: {
    zh: '你取消了 Google 授权，可以重新登录。',
    en: 'You cancelled the Google authorization. You can sign in again.',
  },
  user_banned: GOOGLE_DISABLED,
  account_disabled: GOOGLE_DISABLED,
  unavailable: {
    zh: '登录服务暂时不可用，请稍后重试。',
    en: 'Sign-in is temporarily unavailable. Please try again later.',
  },
};

const OTHER_ERROR: TextPair = {
  zh: '登录未完成，请重新登录。',
  en: 'Sign-in was not completed. Please sign in again.',
};

/** The text for a code with which the service's sign-in page came back. */
export function webLoginErrorText(code: string, provider = login.provider): TextPair {
  return lookUp(provider === 'google' ? googleErrorTexts : brandErrorTexts, code) ?? OTHER_ERROR;
}
