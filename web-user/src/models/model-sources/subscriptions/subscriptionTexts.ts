import type { TextPair } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

/** What subscription accounts and their sign-in say. */
export const subscriptionTexts = withBrand({
  // An account in the list
  needsReauth: {
    zh: '授权已失效，这个订阅暂时不能用',
    en: 'Authorization expired — this plan can’t be used for now',
  },
  manual: {
    zh: '在终端手动登录，凭据 Agent 可以读取，建议从这里重新连接',
    en: 'Signed in from a terminal, so your agent can read the credentials. Reconnect here instead.',
  },
  disconnecting: { zh: '断开中', en: 'Disconnecting' },
  makeDefault: { zh: '设为默认', en: 'Make default' },
  renameNamed: { zh: '重命名 {name}', en: 'Rename {name}' },

  // What was done
  disconnected: { zh: '已断开 {name}', en: 'Disconnected {name}' },
  disconnectFailed: { zh: '断开失败：{err}', en: 'Couldn’t disconnect: {err}' },
  defaultChanged: {
    zh: '{provider} 默认账号已改为 {name}',
    en: '{name} is now the default {provider} account',
  },
  renamed: { zh: '已重命名为 {name}', en: 'Renamed to {name}' },
  reconnected: { zh: '已重新连接 {name}', en: 'Reconnected {name}' },
  connected: { zh: '已连接 {name}', en: 'Connected {name}' },
  connectedHint: { zh: '已连接 {name}（{hint}）', en: 'Connected {name} ({hint})' },
  assistantNotSaved: {
    zh: '已连接，但 AI 助理没有保存：{err}',
    en: 'Connected, but the AI assistant wasn’t saved: {err}',
  },

  // Its name
  nameHint: {
    zh: '显示在模型列表里，用来区分同一家的多个账号',
    en: 'Shown in the model list to tell accounts from the same provider apart',
  },
  renameTitle: { zh: '重命名订阅账号', en: 'Rename subscription' },

  // Choosing a provider
  addDesc: {
    zh: '在你的云主机里登录授权，凭据只保存在云主机上',
    en: 'Sign in on your cloud server; credentials stay on it',
  },
  providers: { zh: '订阅服务商', en: 'Subscription providers' },
  howDefault: {
    zh: '{how} · 默认使用 {harness}',
    en: '{how} · Uses {harness} by default',
  },
  severalAccounts: {
    zh: '同一家可以连多个账号，比如个人和公司各一个，在模型列表里按名称分开显示。额度用完时默认不会自动换账号，可以在设置\u00a0· 账户开启「额度用尽时自动切换来源」。',
    en: 'You can connect several accounts per provider, such as personal and work; the model list shows each under its own name. By default we don’t switch accounts when one runs out — turn on “Switch sources when usage runs out” in Settings\u00a0· Account.',
  },
  severalAccountsAuto: {
    zh: '同一家可以连多个账号，比如个人和公司各一个，在模型列表里按名称分开显示。已开启「额度用尽时自动切换来源」，额度用完时按顺序换到下一个来源。',
    en: 'You can connect several accounts per provider, such as personal and work; the model list shows each under its own name. “Switch sources when usage runs out” is on, so when one runs out we move to the next source in order.',
  },

  // Before signing in
  connectTitle: { zh: '连接 {name}', en: 'Connect {name}' },
  reconnectTitle: { zh: '重新连接 {name}', en: 'Reconnect {name}' },
  connectDescHarness: {
    zh: '连接后默认使用 {harness}；登录在你自己的云主机里完成。',
    en: 'Uses {harness} by default once connected. You sign in on your own cloud server.',
  },
  connectDesc: {
    zh: '登录在你自己的云主机里完成。',
    en: 'You sign in on your own cloud server.',
  },
  terms: {
    zh: '订阅登录在你自己的云主机里完成，凭据只保存在这台云主机，{brand} 平台不保存、不中转。Anthropic、OpenAI 对订阅使用各有条款；Claude 订阅仅限个人使用。',
    en: 'You sign in to your subscription on your own cloud server, and credentials stay on that server; {brand} never stores or relays them. Anthropic and OpenAI each have their own terms for subscription use; Claude subscriptions are for personal use only.',
  },
  agree: { zh: '我已了解并同意', en: 'I understand and agree' },
  reconnectNote: {
    zh: '在浏览器里重新登录并授权。凭据只保存在你的云主机上，Agent 读不到，{brand} 也不保存、不中转。',
    en: 'Sign in and authorize again in your browser. Credentials stay on your cloud server, out of your agent’s reach; {brand} never stores or relays them.',
  },
  authorizeWith: { zh: '前往 {name} 授权', en: 'Authorize with {name}' },

  // While signing in
  otherLogin: {
    zh: '已有一个正在添加的 {provider} 账号，请先完成或取消它',
    en: 'Another {provider} account is already being added. Finish or cancel it first.',
  },
  otherLoginNamed: {
    zh: '已有一个正在添加的 {provider} 账号（{name}），请先完成或取消它',
    en: 'Another {provider} account ({name}) is already being added. Finish or cancel it first.',
  },
  preparing: { zh: '正在你的云主机里准备登录…', en: 'Preparing sign-in on your cloud server…' },
  openDevice: {
    zh: '在任意浏览器或手机上打开链接，输入下面的验证码',
    en: 'Open the link in any browser or on your phone and enter the code below',
  },
  openBrowser: {
    zh: '在任意浏览器打开下面的链接并登录（可以复制到常用的浏览器或手机里打开）',
    en: 'Open the link below in any browser and sign in (you can copy it to your usual browser or phone)',
  },
  authUrl: { zh: '授权页地址', en: 'Authorization URL' },
  verifyCode: { zh: '验证码', en: 'Verification code' },
  deviceHint: {
    zh: '如果无法登录，请先在 ChatGPT 账户的安全设置里开启设备码登录',
    en: 'If you can’t sign in, turn on device code sign-in in your ChatGPT account’s security settings first',
  },
  deadline: { zh: '截止时间 {time}', en: 'Expires {time}' },
  backHere: {
    zh: '在授权页完成登录后回到这里',
    en: 'Come back here after signing in on the authorization page',
  },
  useDeviceCode: { zh: '改用设备码登录', en: 'Use a device code instead' },
  finishing: { zh: '正在完成连接…', en: 'Finishing connection…' },
  copyNamed: { zh: '复制{label}', en: 'Copy {label}' },

  // What is brought back from the provider's page
  pasteCode: {
    zh: '在授权页完成登录后，把页面给出的授权码粘贴到下面',
    en: 'After signing in on the authorization page, paste the code it shows below',
  },
  authCode: { zh: '授权码', en: 'Authorization code' },
  pasteCallback: {
    zh: '登录后，浏览器会跳到一个打不开的页面。从地址栏复制整个地址（以 http://localhost:1455 开头），粘贴到下面。',
    en: 'After you sign in, the browser goes to a page that won’t load. Copy the whole address from the address bar (it begins with http://localhost:1455) and paste it below.',
  },
  callbackUrl: { zh: '回调地址', en: 'Callback URL' },
  submit: { zh: '提交', en: 'Submit' },

  // Failures
  serverNotRunning: {
    zh: '云主机还没有运行，请先到“云主机”页确认运行中再连接',
    en: 'Your cloud server isn’t running. Make sure it’s running on the Cloud server page, then connect.',
  },
  loginChanged: {
    zh: '登录状态已变化，请稍候再试',
    en: 'The sign-in status changed. Try again in a moment.',
  },
  invalidCallback: {
    zh: '这不是登录后的回调地址。请从地址栏复制以 http://localhost:1455 开头的完整地址。',
    en: 'This isn’t the sign-in callback address. Copy the whole address that begins with http://localhost:1455 from the address bar.',
  },
  loginCancelled: { zh: '登录已取消', en: 'Sign-in cancelled' },
  loginIncomplete: {
    zh: '登录没有完成，请重试',
    en: 'Sign-in didn’t finish. Try again.',
  },
} satisfies Record<string, TextPair>);
