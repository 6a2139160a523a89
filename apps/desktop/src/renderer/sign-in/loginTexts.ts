import type { TextPair } from '@qd/core/text.ts';

/** Texts of the sign-in gate. */
export const loginTexts = {
  title: { zh: '登录 {product}', en: 'Sign in to {product}' },
  sso: { zh: '使用 Tolvenar 账号继续', en: 'Continue with Tolvenar' },
  busy: { zh: '正在浏览器中登录…', en: 'Signing in in your browser…' },
  cancel: { zh: '取消', en: 'Cancel' },
  fail: {
    cancelled: { zh: '已取消登录', en: 'Sign-in cancelled' },
    timeout: {
      zh: '等待浏览器登录超时，请重试',
      en: 'Timed out waiting for the browser. Please try again.',
    },
    denied: { zh: '你在浏览器里拒绝了授权', en: 'You denied access in the browser' },
    error: { zh: '登录失败，请重试', en: 'Sign-in failed. Please try again.' },
  },
  /** Shown once, after the service has removed this device. */
  revoked: { zh: '设备已被移除，请重新登录', en: 'This device was removed. Please sign in again.' },
  legal: {
    before: { zh: '继续即表示同意 {product} ', en: 'By continuing you agree to the {product} ' },
    terms: { zh: '服务条款', en: 'Terms' },
    and: { zh: ' 与 ', en: ' and ' },
    privacy: { zh: '隐私政策', en: 'Privacy Policy' },
  },
} satisfies Record<string, TextPair | Record<string, TextPair>>;
