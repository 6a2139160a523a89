import type { TextPair } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

export const signInTexts = withBrand({
  title: { zh: '登录 {product}', en: 'Sign in to {product}' },
  sso: { zh: '使用 {brand} 账号继续', en: 'Continue with {brand}' },
  ssoBusy: { zh: '正在前往 {brand} 登录…', en: 'Redirecting to {brand}…' },
  legalPre: { zh: '继续即表示同意 {product} ', en: 'By continuing you agree to the {product} ' },
  terms: { zh: '服务条款', en: 'Terms' },
  and: { zh: ' 与 ', en: ' and ' },
  privacy: { zh: '隐私政策', en: 'Privacy Policy' },
  failed: { zh: '登录失败：{reason}', en: 'Sign-in failed: {reason}' },
});

/** Takes the place of `sso` and `ssoBusy` where the accounts are Google's. */
export const googleSignInTexts = {
  sso: { zh: '使用 Google 登录', en: 'Continue with Google' },
  ssoBusy: { zh: '正在前往 Google 登录…', en: 'Redirecting to Google…' },
} satisfies Record<string, TextPair>;
