import type { TextTemplate } from '@qd/core/text.ts';

/** Words of the web preview and of all that leads to it. */
export const previewTexts = {
  // The panel
  preview: { zh: '预览', en: 'Preview' },
  previewOf: { zh: '预览：{addr}', en: 'Preview: {addr}' },
  fullPreview: { zh: '全屏预览', en: 'Full-screen preview' },
  previewTabs: { zh: '预览标签页', en: 'Preview tabs' },
  closeTab: { zh: '关闭标签页', en: 'Close tab' },
  closeTabOf: { zh: '关闭标签页 {label}', en: 'Close tab {label}' },
  closeOthers: { zh: '关闭其他标签页', en: 'Close other tabs' },
  newTabBtn: { zh: '新建标签页', en: 'New tab' },
  newTab: { zh: '新标签页', en: 'New tab' },
  hidePreview: { zh: '收起预览', en: 'Hide preview' },
  collapse: { zh: '收起', en: 'Hide' },
  back: { zh: '后退', en: 'Back' },
  forward: { zh: '前进', en: 'Forward' },
  address: { zh: '网址', en: 'Address' },
  addressPh: { zh: '输入网址或端口', en: 'Enter an address or port' },
  openDefault: { zh: '用默认浏览器打开', en: 'Open in default browser' },
  copyAddr: { zh: '复制网址', en: 'Copy address' },
  addrCopied: { zh: '已复制网址', en: 'Address copied' },
  copyFailed: { zh: '复制失败，请手动选择复制', en: 'Couldn’t copy. Select and copy it manually.' },
  httpOnly: { zh: '只能打开 http 或 https 网页', en: 'Only http and https pages can be opened' },
  nothing: { zh: '还没有可预览的网页', en: 'Nothing to preview yet' },
  emptyHint: {
    zh: 'AI 启动网页后会在这里打开，也可以在上方输入网址或端口。',
    en: 'Pages the AI starts open here. You can also enter an address or port above.',
  },

  // What covers a page that is not shown
  preparing: { zh: '正在准备安全连接…', en: 'Preparing a secure connection…' },
  autoOpen: { zh: '连接就绪后会自动打开。', en: 'The preview opens when the connection is ready.' },
  retryNow: { zh: '立即重试', en: 'Retry now' },
  opening: { zh: '正在打开 {addr}', en: 'Opening {addr}' },
  blocked: { zh: '这个网站不允许在侧栏中显示', en: 'This site can’t be shown in the panel' },
  noFrame: {
    zh: '当前浏览器不能在侧栏中显示预览',
    en: 'This browser can’t show the preview in the side panel',
  },
  openNewTab: { zh: '请在新标签页中打开。', en: 'Open it in a new tab.' },

  // Sent to the agent as a message
  restartAsk: {
    zh: '预览打不开：{addr} 上的开发服务器没有在运行（端口 {port} 没有在监听）。请先确认这个端口确实没有服务在监听，再用之前启动它的命令把它重新启动（放在后台运行），启动好后告诉我。',
    en: 'The preview can’t load: the dev server at {addr} isn’t running (nothing is listening on port {port}). Please first check that nothing is listening on that port, then restart it with the command you used before (run it in the background) and let me know when it’s up.',
  },

  // Annotations
  annotate: { zh: '批注', en: 'Annotate' },
  annotations: {
    zh: '{n} 条批注',
    en: ({ n }) => `${n} annotation${n === 1 ? '' : 's'}`,
  },
  annotateTip: { zh: '选中页面里的元素写批注', en: 'Select elements on the page to comment' },
  annotateWait: { zh: '页面加载完成后才能批注', en: 'Available once the page has loaded' },
  pickHint: { zh: '点选页面元素添加批注', en: 'Click an element to comment' },
  maxNotes: { zh: '最多 {n} 条批注', en: 'Up to {n} annotations' },
  elementGone: { zh: '页面上找不到这个元素了', en: 'That element is no longer on the page' },
  addNote: { zh: '添加批注', en: 'Add a comment' },
  editNote: { zh: '编辑批注', en: 'Edit annotation' },
  deleteNote: { zh: '删除批注', en: 'Delete annotation' },
  element: { zh: '元素', en: 'Element' },
  noteText: { zh: '批注内容', en: 'Comment' },
  notePh: {
    zh: '想怎么改？比如：标题改成两行、按钮换成次要样式',
    en: 'What should change? e.g. split the title into two lines',
  },
  editNoteN: { zh: '编辑批注 {n}', en: 'Edit annotation {n}' },
  deleteNoteN: { zh: '删除批注 {n}', en: 'Delete annotation {n}' },
  removeAll: { zh: '移除全部批注', en: 'Remove all annotations' },

  // Links in messages
  siteTip: {
    zh: '预览 {addr}（⌘ / Ctrl + 点击在浏览器中打开）',
    en: 'Preview {addr} (⌘ / Ctrl + click to open in browser)',
  },
  portTitle: { zh: '预览 :{port}', en: 'Preview :{port}' },
  port: { zh: '端口 {port}', en: 'Port {port}' },

  // The page behind such a link
  linkBroken: {
    zh: '预览链接不完整或已损坏（缺少有效的端口）。请回到对话里重新获取预览链接。',
    en: 'This preview link is incomplete or broken (no valid port). Go back to the chat and get a new preview link.',
  },
  backHome: { zh: '回到首页', en: 'Back to home' },
  openingPreview: { zh: '正在打开预览', en: 'Opening preview' },
  openedInBrowser: { zh: '已在浏览器中打开预览。', en: 'Preview opened in your browser.' },
  redirecting: { zh: '正在跳转到预览…', en: 'Redirecting to preview…' },
  notOpened: { zh: '没有自动打开？', en: 'Didn’t open?' },
  clickToOpen: { zh: '点这里打开', en: 'Open it here' },
  openFailed: {
    zh: '打开预览失败：{error}。确认项目的云主机和服务仍在运行后重试。',
    en: 'Couldn’t open preview: {error}. Make sure the project’s cloud server and service are still running, then try again.',
  },
  viewProject: { zh: '查看项目', en: 'View project' },
} satisfies Record<string, TextTemplate>;
