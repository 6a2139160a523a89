/** What the pages say that the browser shows while somebody signs in. */
export const signInTexts = {
  signIn: { zh: '登录', en: 'Sign in' },
  signInToApp: { zh: '登录桌面应用', en: 'Sign in to the desktop app' },
  thisComputer: { zh: '这台电脑：', en: 'This computer: ' },
  account: { zh: '账号', en: 'Account' },
  proceed: { zh: '继续', en: 'Continue' },
  cancel: { zh: '取消', en: 'Cancel' },
  badLink: { zh: '这个登录链接不对', en: 'This sign-in link isn’t right' },
  signedIn: { zh: '已登录', en: 'You’re signed in' },
  goBack: { zh: '可以回到应用了。', en: 'You can go back to the app.' },
  notSignedIn: { zh: '没有登录', en: 'You’re not signed in' },
  tryAgain: { zh: '请在应用里重试。', en: 'Try again in the app.' },
};
