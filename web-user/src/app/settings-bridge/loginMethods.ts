import type { User } from '@qd/contracts/workspace.ts';
import type { ApiAuth } from '@qd/core/platform/auth.ts';
import type { TextPair } from '@qd/core/text.ts';
import { webSiteConfig, withBrand } from '#kit/text/brand.ts';
import { translate } from '#kit/text/language.ts';

const texts = withBrand({
  google: { zh: 'Google', en: 'Google' },
  github: { zh: 'GitHub', en: 'GitHub' },
  email: { zh: '邮箱和密码', en: 'Email and password' },
  account: { zh: '{brand} 账号', en: '{brand} account' },
  dev: { zh: '开发身份', en: 'Developer identity' },
  fromApp: { zh: '客户端登录', en: 'Signed in from the app' },
  separator: { zh: '、', en: ', ' },
} satisfies Record<string, TextPair>);

/** Accounts of the product itself may be those of another provider. */
const ACCOUNT = webSiteConfig().login.provider === 'google' ? texts.google : texts.account;

const METHODS: ReadonlyMap<string, TextPair> = new Map([
  ['tolvenar', ACCOUNT],
  ['dev', texts.dev],
  ['google', texts.google],
  ['github', texts.github],
  ['email', texts.email],
]);

/** How the user signs in, in the language of this moment. */
export function loginMethodsLabel(
  { login_methods: methods = [], email }: Pick<User, 'login_methods' | 'email'>,
  mode: ApiAuth['mode'],
): string {
  if (methods.length === 0) {
    if (mode === 'token') return translate(texts.fromApp);
    return translate(mode === 'cookie' ? ACCOUNT : texts.dev);
  }
  const names = methods
    .map((method) => {
      const name = METHODS.get(method);
      return name ? translate(name) : method;
    })
    .join(translate(texts.separator));
  const hasOther = methods.some((method) => method !== 'email');
  return email && hasOther ? `${names} · ${email}` : names;
}
