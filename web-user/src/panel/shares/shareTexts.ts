import type { TextTemplate } from '@qd/core/text.ts';

/** Words of the links that let others see a project's sites and files, and of the ways to look first. */
export const shareTexts = {
  // Who may open a share, and how it stands
  self: { zh: '仅本人', en: 'Only me' },
  link: { zh: '持链接的人', en: 'Anyone with the link' },
  public: { zh: '公开', en: 'Public' },
  active: { zh: '有效', en: 'Active' },
  revoked: { zh: '已撤销', en: 'Revoked' },
  expired: { zh: '已过期', en: 'Expired' },
  takenDown: { zh: '已下线', en: 'Taken down' },

  // A new share
  share: { zh: '分享', en: 'Share' },
  whoCanAccess: { zh: '谁可以访问', en: 'Who can access' },
  expiryDays: { zh: '有效期（天）', en: 'Expires in (days)' },
  expiryHint: { zh: '1–30 天，可随时撤销。', en: '1–30 days. Revoke access at any time.' },
  publicNote: {
    zh: '任何人都可以访问，请先确认内容可公开。',
    en: 'Anyone can access this. Check the content before sharing.',
  },
  expiryInvalid: { zh: '有效期为 1–30 天。', en: 'Choose an expiry from 1 to 30 days.' },
  createLink: { zh: '创建链接', en: 'Create link' },
  expiresIn: { zh: '{n} 天后到期', en: 'Expires in {n} days' },
  linkLabel: { zh: '链接', en: 'Link' },
  shareLink: { zh: '分享链接', en: 'Share link' },
  copyNow: {
    zh: '链接含访问令牌，平台只保存摘要，关闭后无法再次查看，请现在复制。',
    en: 'This link contains an access token and we only keep a hash of it, so you can’t see it again after closing. Copy it now.',
  },
  copyLink: { zh: '复制链接', en: 'Copy link' },

  // The list of shares
  myShares: { zh: '我的分享', en: 'My shares' },
  loadingShares: { zh: '读取分享', en: 'Loading shares' },
  noShares: { zh: '还没有分享。', en: 'No shares yet.' },
  endsOn: { zh: '{date} 到期', en: 'Expires {date}' },
  revoke: { zh: '撤销', en: 'Revoke' },
  revokeConfirm: {
    zh: '撤销分享？原链接将立即失效。',
    en: 'Revoke this share? The existing link will stop working immediately.',
  },
  shareAgain: { zh: '重新分享', en: 'Share again' },

  // Why a site or file can’t be opened or shared
  runtimeOld: {
    zh: '云主机的运行时版本较旧，暂不支持文件预览；稍后更新后再试。',
    en: 'Your cloud server’s runtime is out of date and can’t preview files yet. Try again after it updates.',
  },
  envStoppedPlus: {
    zh: '云主机当前没有运行，稍后再试；Plus 到期停机的，重新订阅后自动恢复。',
    en: 'Your cloud server isn’t running. Try again later — if it stopped when Plus ended, it restarts once you subscribe again.',
  },
  envStopped: {
    zh: '云主机当前没有运行，续费恢复或稍后再试。',
    en: 'Your cloud server isn’t running. Renew to bring it back, or try again later.',
  },
  previewSoon: { zh: '预览暂未开放。', en: 'Preview is coming soon.' },
  failed: { zh: '操作失败：{error}', en: 'Something went wrong: {error}' },

  // The sites of a project
  sitePreview: { zh: '网站预览', en: 'Website previews' },
  ports: { zh: '监听端口', en: 'Listening ports' },
  siteSoon: { zh: '网站预览暂未开放。', en: 'Website previews are coming soon.' },
  portsFailed: { zh: '读取监听端口失败：{error}', en: 'Couldn’t load listening ports: {error}' },
  loadingPorts: { zh: '读取监听端口', en: 'Loading listening ports' },
  previewPort: { zh: '预览端口 {port}', en: 'Preview port {port}' },
  sharePort: { zh: '分享端口 {port}', en: 'Share port {port}' },
  noSites: { zh: '还没有可预览的网站', en: 'No websites to preview yet' },
  noSitesHint: {
    zh: '让 Agent 在项目里启动开发服务器（监听端口）后，这里会出现入口。',
    en: 'Ask the agent to start a dev server in this project. It shows up here once it’s listening on a port.',
  },

  // One of them, in a dialog
  sheetTitle: { zh: '网站预览', en: 'Website preview' },
  preparing: { zh: '正在准备安全连接…', en: 'Preparing a secure connection…' },
  cantConnect: { zh: '暂时无法连接', en: 'Couldn’t connect yet' },
  retried: {
    zh: '已自动重试 2 次。服务仍在运行，可以再试一次。',
    en: 'Retried twice automatically. The service is still running. Try again.',
  },
  noEmbed: { zh: '这个网站不能在应用内显示', en: 'This site can’t be shown in the app' },
  previewOf: { zh: '预览：{addr}', en: 'Preview: {addr}' },

  // Files
  previewFile: { zh: '预览文件', en: 'Preview file' },
  shareFile: { zh: '分享文件', en: 'Share file' },
} satisfies Record<string, TextTemplate>;
