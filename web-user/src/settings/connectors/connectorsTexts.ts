/*
 * Holds the wording of the connectors pane in Chinese and English, from the catalog summaries to
 * the toasts and the questions before disconnecting. Each entry is a pair, from which the caller's
 * translate function picks one language and fills the places in braces. The table is built once,
 * when the module loads, and catalog.ts reads its GitHub and Gmail entries while loading too. This
 * module must therefore not import catalog.ts, directly or through another module, or the catalog
 * could find the table not yet set.
 */
import type { TextPair } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

/**
 * Both languages of an entry must name the same places in braces, since one set of values serves
 * either. For example, connectFailed with the name Gmail and the why 'The authorization code is
 * invalid or expired.' reads 'Couldn’t connect Gmail: The authorization code is invalid or
 * expired.' In openToTryAgain the {why} comes first and another sentence follows it, so what is
 * put there must be a whole sentence with its own full stop, as githubPageExpired is. The
 * `satisfies` check rejects an entry that lacks a language, yet leaves the keys known, so a
 * mistyped texts.name fails to compile.
 */
export const connectorsTexts = withBrand({
  desc: {
    zh: '连接你的账号，云端任务就能以你的身份使用这些服务。在浏览器里登录，不用填写令牌。',
    en: 'Connect your accounts so cloud tasks can work in these services as you. You sign in in the browser — no tokens.',
  },
  code: { zh: '代码', en: 'Code' },
  email: { zh: '邮件', en: 'Email' },
  connectedApps: { zh: '已连接的应用', en: 'Connected apps' },
  moreApps: { zh: '更多应用', en: 'More apps' },
  about: { zh: '{name} 说明', en: 'About {name}' },
  connected: { zh: '已连接', en: 'Connected' },
  expired: { zh: '授权已失效', en: 'Authorization expired' },
  githubExpired: {
    zh: 'GitHub 上的授权可能已被撤销，或应用已卸载。重新连接后，云端任务才能访问你的仓库。',
    en: 'It may have been uninstalled or revoked on GitHub. Reconnect so cloud tasks can access your repos.',
  },
  waiting: { zh: '等待中…', en: 'Waiting…' },

  // What can be connected where the service has no list of its own
  githubSummary: {
    zh: '访问仓库、推送分支和创建 PR',
    en: 'Repo access, pushing branches and opening PRs',
  },
  githubInfo: {
    zh: '授权后可以把仓库导入为项目，在云主机上拉取代码、推送分支和创建 PR；任务还能读取 Issue 和 PR、搜索代码。可访问的仓库和组织在 GitHub 上选择。只用于云端任务，不影响本机配置。',
    en: 'Once authorized: import repos as projects, pull code on the cloud server, push branches and open PRs; tasks can also read issues and PRs and search code. Choose which repos and orgs on GitHub. Used only by cloud tasks; local config is untouched.',
  },
  gmailSummary: { zh: '读取和发送邮件', en: 'Read and send email' },
  gmailInfo: {
    zh: 'Agent 每次发送前都会在对话里问你。每个 {brand} 账号可以连接一个 Google 账号，更改权限需要在 Google 上重新授权。只用于云端任务。',
    en: 'Your agent always asks in the chat before sending. Connect one Google account per {brand} account; changing access means authorizing again on Google. Used only by cloud tasks.',
  },

  // An authorization in the browser
  finishInBrowser: { zh: '在浏览器里完成授权', en: 'Finish authorizing in your browser' },
  githubPageOpened: {
    zh: '已在默认浏览器中打开 GitHub 授权页，完成后会自动回到 {brand}。',
    en: 'We opened the GitHub authorization page in your default browser. You’ll come back to {brand} automatically when you’re done.',
  },
  googlePageOpened: {
    zh: '已在默认浏览器中打开 Google 授权页，完成后会自动回到 {product}。',
    en: 'We opened the Google authorization page in your default browser. You’ll come back to {product} automatically.',
  },
  reopenBrowser: { zh: '重新打开浏览器', en: 'Reopen browser' },
  notCompleted: { zh: '授权没有完成', en: 'Authorization not completed' },
  openToTryAgain: { zh: '{why}请打开授权页重试。', en: '{why} Open the page to try again.' },
  githubCancelled: {
    zh: '你在 GitHub 上取消了授权。请打开授权页重试。',
    en: 'You cancelled on GitHub. Open the authorization page to try again.',
  },
  githubPageExpired: { zh: '授权页已过期。', en: 'The authorization page expired.' },
  googleNotCompleted: { zh: '授权已取消或已过期。', en: 'Authorization was cancelled or expired.' },
  tryAgain: { zh: '重试', en: 'Try again' },
  openAgain: { zh: '重新打开', en: 'Open again' },
  appPageOpened: {
    zh: '已在浏览器中打开 {name} 登录页',
    en: 'Opened {name} sign-in in your browser',
  },
  appNotCompleted: {
    zh: '{name} 授权没有完成，可以重新连接。',
    en: '{name} authorization wasn’t completed. You can connect again.',
  },
  connectedAs: { zh: '已连接 {name} · {account}', en: 'Connected {name} · {account}' },
  connectedName: { zh: '已连接 {name}', en: 'Connected {name}' },
  disconnectedName: { zh: '已断开 {name}', en: 'Disconnected {name}' },
  connectFailed: { zh: '连接 {name} 失败：{why}', en: 'Couldn’t connect {name}: {why}' },

  // Gmail
  readAndSend: { zh: '读取和发送', en: 'Read and send' },
  readAndSendDesc: {
    zh: 'Agent 可以搜索和读取邮件，并替你发送',
    en: 'Your agent can search and read email, and send for you',
  },
  sendOnly: { zh: '仅发送', en: 'Send only' },
  sendOnlyDesc: {
    zh: 'Agent 可以替你发送，不能搜索或读取邮件',
    en: 'Your agent can send for you, but can’t search or read email',
  },
  gmailExpired: {
    zh: 'Google 账号里的授权可能已被撤销。重新连接后，Agent 才能读取或发送邮件。',
    en: 'It may have been revoked in your Google account. Reconnect so your agent can read or send email.',
  },
  gmailPartial: {
    zh: 'Google 只授予了发送权限，Agent 还不能读取邮件。更改权限即可重新授权。',
    en: 'Google granted send access only, so your agent can’t read email yet. Change access to authorize again.',
  },
  connectGmail: { zh: '连接 Gmail', en: 'Connect Gmail' },
  changeGmail: { zh: '更改 Gmail 权限', en: 'Change Gmail access' },
  gmailAccess: { zh: 'Gmail 权限', en: 'Gmail access' },
  alwaysAsks: {
    zh: '无论选哪种，Agent 发送前都会在对话里问你。',
    en: 'Either way, your agent asks in the chat before sending anything.',
  },
  authorize: { zh: '前往 Google 授权', en: 'Authorize with Google' },
  gmailDesc: { zh: '搜索、读取和发送邮件', en: 'Search, read and send email' },

  // Disconnecting
  disconnectTitle: { zh: '断开 {name}？', en: 'Disconnect {name}?' },
  disconnectApp: {
    zh: '云端任务将不能再访问这个应用。可以随时重新连接。',
    en: 'Cloud tasks will lose access to this app. You can reconnect any time.',
  },
  disconnectGithub: {
    zh: '已有的云端环境将不能拉取代码、推送分支或创建 PR，其中的文件会保留。可以随时重新连接。',
    en: 'Existing cloud environments won’t be able to pull code, push branches or open PRs. Their files are kept. You can reconnect any time.',
  },
  disconnectGmail: {
    zh: '断开后，Agent 不能再读取或发送你的邮件。可以随时重新连接。',
    en: 'Once disconnected, your agent can’t read or send your email. You can reconnect any time.',
  },
} satisfies Record<string, TextPair>);
