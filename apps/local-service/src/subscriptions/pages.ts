import { escapeHtml, signInPage } from '../http/html.ts';
import type { Language } from '../operation.ts';

export interface LoginPageOptions {
  loginId: string;
  /** The provider's name. */
  name: string;
  /** The app shows a code that is typed here. */
  wantsCode: boolean;
  isWrongCode: boolean;
}

export function loginPage(options: LoginPageOptions, language: Language): Response {
  const { loginId, name, wantsCode, isWrongCode } = options;
  const { title, forAgents, signIn, refuse, userCode, wrongCode } = texts;
  return signInPage(
    title[language](name),
    `<p>${(isWrongCode ? wrongCode : forAgents)[language]}</p>
    <form>
      <input type="hidden" name="login" value="${escapeHtml(loginId)}">
      ${wantsCode ? `<input name="code" required autofocus placeholder="${userCode[language]}" aria-label="${userCode[language]}">` : ''}
      <button name="decision" value="sign_in">${signIn[language]}</button>
      <button class="quiet" name="decision" value="refuse" formnovalidate>${refuse[language]}</button>
    </form>`,
    { language },
  );
}

export function codePage(code: string, language: Language): Response {
  return signInPage(
    texts.copyCode[language],
    `<form><input readonly value="${escapeHtml(code)}" aria-label="${texts.code[language]}"
      onfocus="this.select()"></form>`,
    { language },
  );
}

export function endPage(end: 'signedIn' | 'refused' | 'over', language: Language): Response {
  const status = end === 'over' ? 400 : 200;
  return signInPage(texts[end][language], `<p>${texts.goBack[language]}</p>`, { status, language });
}

const texts = {
  title: {
    zh: (name: string) => `登录 ${name}`,
    en: (name: string) => `Sign in to ${name}`,
  },
  forAgents: {
    zh: '你的云主机将可以使用这个订阅。',
    en: 'Your cloud server will be able to use this subscription.',
  },
  signIn: { zh: '登录', en: 'Sign in' },
  refuse: { zh: '拒绝', en: 'Refuse' },
  userCode: { zh: '应用里显示的验证码', en: 'The code that the app shows' },
  wrongCode: {
    zh: '验证码不对，请再看一下应用。',
    en: 'That isn’t the code. Look at the app again.',
  },
  copyCode: { zh: '把这个授权码粘贴到应用里', en: 'Paste this code into the app' },
  code: { zh: '授权码', en: 'Authorization code' },
  signedIn: { zh: '已登录', en: 'You’re signed in' },
  refused: { zh: '没有登录', en: 'You’re not signed in' },
  over: { zh: '这次登录已结束', en: 'This sign-in is over' },
  goBack: { zh: '可以回到应用了。', en: 'You can go back to the app.' },
};
