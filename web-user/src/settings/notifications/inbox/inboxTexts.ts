import type { TextPair } from '@qd/core/text.ts';

export const inboxTexts = {
  title: { zh: '通知', en: 'Notifications' },
  filter: { zh: '筛选', en: 'Filter' },
  unread: { zh: '未读', en: 'Unread' },
  unreadCount: { zh: '未读 {n}', en: 'Unread {n}' },
  markAll: { zh: '全部已读', en: 'Mark all read' },
  allMarked: { zh: '已全部标为已读', en: 'All marked as read' },
  settings: { zh: '通知设置', en: 'Notification settings' },
  loadFailed: { zh: '通知加载失败', en: 'Couldn’t load notifications' },
  list: { zh: '通知列表', en: 'Notification list' },
  loading: { zh: '正在读取通知…', en: 'Loading notifications…' },
  allLoadedRead: {
    zh: '已加载的通知都已读，可以加载更多',
    en: 'Everything loaded is read. Load more to check older ones.',
  },
  noUnread: { zh: '没有未读通知', en: 'No unread notifications' },
  none: { zh: '暂无通知', en: 'No notifications yet' },
  unreadMark: { zh: '未读：', en: 'Unread: ' },
  markRead: { zh: '标为已读', en: 'Mark as read' },
  markReadOf: { zh: '标为已读：{title}', en: 'Mark as read: {title}' },
  readFailed: { zh: '标记已读失败：{error}', en: 'Couldn’t mark as read: {error}' },
  chatDeleted: { zh: '这个对话已删除', en: 'This chat was deleted' },
  projectDeleted: { zh: '这个项目已删除', en: 'This project was deleted' },
  onDesktop: { zh: '在桌面客户端处理', en: 'Resolve in the desktop app' },
  seeOnDesktop: { zh: '在桌面客户端查看', en: 'View in the desktop app' },
} satisfies Record<string, TextPair>;
