import { commonWords } from '#kit/text/commonWords.ts';
import { withBrand } from '#kit/text/brand.ts';

export const noticeTexts = withBrand({
  // The failures of the catalog, and what to do about them
  previewTitle: { zh: '打开预览失败', en: 'Couldn’t open the preview' },
  previewHint: {
    zh: ' 没有响应。确认开发服务仍在运行、监听 0.0.0.0，再重试。',
    en: ' isn’t responding. Make sure the dev server is still running on 0.0.0.0, then retry.',
  },
  offlineTitle: { zh: '网络连接中断', en: 'You’re offline' },
  offlineHint: {
    zh: '恢复连接后自动重试，输入框里的内容不会丢。',
    en: 'We’ll retry once you’re back online. Your draft is kept.',
  },
  offlineUnsentHint: {
    zh: '恢复连接后会自动重连，没有发出的消息要你点「重试」。',
    en: 'We’ll reconnect once you’re back online. Unsent messages wait for you to retry them.',
  },
  authTitle: { zh: '登录已过期', en: 'Your session expired' },
  authHint: {
    zh: '重新登录后继续，对话和草稿都会保留。',
    en: 'Sign in again to continue. Chats and drafts are kept.',
  },
  balanceTitle: { zh: '{brand} 余额不足', en: 'Out of {brand} balance' },
  balanceHint: {
    zh: '充值后继续，也可以换用自带订阅或 BYOK。',
    en: 'Top up to continue, or switch to your subscription or BYOK.',
  },
  planTitle: { zh: '还没有开通 Plus', en: 'You’re not on Plus yet' },
  planHint: {
    zh: 'Agent 在云主机上运行任务，按月订阅。',
    en: 'Agents run your tasks on a cloud server, billed monthly.',
  },
  forbiddenTitle: { zh: '没有权限', en: 'You don’t have access' },
  forbiddenTarget: {
    zh: '当前账号不能访问 {target}，请联系工作区管理员。',
    en: 'This account can’t access {target}. Ask a workspace admin.',
  },
  forbiddenHint: {
    zh: '当前账号没有这个操作的权限，请联系工作区管理员。',
    en: 'This account can’t do that. Ask a workspace admin.',
  },
  largeTitle: { zh: '文件太大', en: 'File too large' },
  largeHint: {
    zh: '超过 20 MB，压缩或拆分后再添加。',
    en: 'is over 20 MB. Compress or split it and try again.',
  },
  largeHintNoTarget: {
    zh: '超过 20 MB，压缩或拆分后再添加。',
    en: 'This file is over 20 MB. Compress or split it and try again.',
  },
  rateTitle: { zh: '请求太频繁', en: 'Too many requests' },
  timeoutTitle: { zh: '请求超时', en: 'Request timed out' },
  timeoutHint: {
    zh: '服务暂时没有响应，稍后重试。已发送的内容不会重复执行。',
    en: 'The service didn’t respond in time. Retry in a moment — nothing will run twice.',
  },
  serverTitle: { zh: '服务暂时不可用', en: 'Service unavailable' },
  serverHint: {
    zh: '{brand} 返回 {status}，通常稍后即可恢复。',
    en: '{brand} returned {status}. This usually clears up shortly.',
  },
  otherTitle: { zh: '操作没有完成', en: 'Something went wrong' },
  otherHint: {
    zh: '请重试；一直失败的话，复制详情发给我们。',
    en: 'Please retry. If it keeps failing, copy the details and send them to us.',
  },

  // The cards around them
  countdown: {
    zh: '{left} 秒后自动重试，也可以现在重试。',
    en: 'Retrying in {left}s — or retry now.',
  },
  retry: commonWords.retry,
  login: { zh: '重新登录', en: 'Sign in' },
  topup: { zh: '充值', en: 'Top up' },
  upgrade: { zh: '升级', en: 'Upgrade' },
  previewOk: { zh: '预览已打开。', en: 'Preview opened.' },
  doneOk: { zh: '已经成功，这条提示马上关闭。', en: 'Done — this will close in a moment.' },
  resolved: { zh: '已恢复', en: 'Resolved' },
  seen: { zh: '出现了 {n} 次，最近一次 {ago}', en: 'Seen {n} times, last {ago}' },
  moreExpand: { zh: '还有 {n} 条报错，展开', en: '{n} more, expand' },
  more: { zh: '还有 {n} 条', en: '+{n} more' },
  details: commonWords.details,
  copyDetails: { zh: '复制详情', en: 'Copy details' },
  retrying: { zh: '正在重试…', en: 'Retrying…' },
  dismiss: { zh: '关闭', en: 'Dismiss' },
  region: { zh: '报错', en: 'Errors' },
  count: { zh: '{n} 条报错', en: '{n} issues' },
  collapse: { zh: '收起', en: 'Collapse' },
  dismissAll: { zh: '全部关闭', en: 'Dismiss all' },

  // A page that can’t be drawn
  needsRefresh: { zh: '页面需要刷新', en: 'This page needs a refresh' },
  refresh: commonWords.refresh,
  backHome: { zh: '返回首页', en: 'Back to home' },

  // What a session waits for
  sourceUnavailable: {
    zh: '这个来源当前不可用，请换一个来源或模型',
    en: 'This source isn’t available right now. Try another source or model',
  },
  reconnecting: {
    zh: '连接中断，正在重连；恢复后自动补齐消息',
    en: 'Connection lost. Reconnecting — missed messages will catch up automatically',
  },
  connClosed: { zh: '连接已断开，请刷新页面', en: 'Disconnected. Please refresh the page' },
  waitingEnv: {
    zh: '云主机{status}，完成后会话自动恢复。',
    en: 'Cloud server: {status}. The chat resumes automatically when it’s done.',
  },
  suspendedHint: {
    zh: '{state}：发送消息会自动恢复（需要你先处理的情况会转为已暂停并说明原因）。',
    en: '{state}: sending a message resumes it automatically (if something needs you first, it pauses and tells you why).',
  },
  loadingChat: { zh: '正在加载对话…', en: 'Loading chat…' },
  firstMessage: { zh: '发送第一条消息开始', en: 'Send your first message to start' },

  // In place of the composer of a paused session
  subAccount: { zh: '订阅账号', en: 'Subscription' },
  quotaUsed: {
    zh: '{name} 的额度已用完，换个账号或模型继续',
    en: '{name} has hit its limit. Switch accounts or models to continue',
  },
  paused: { zh: '会话已暂停，处理后可继续', en: 'Chat paused. Resolve it to continue' },
  pausedReason: {
    zh: '会话已暂停：{reason}，处理后可继续',
    en: 'Chat paused: {reason}. Resolve it to continue',
  },
});
