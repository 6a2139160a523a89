/*
 * Holds the wording of the general settings pane in Chinese and English, one pair for each key.
 * Components pass a pair to t, which picks the language and fills the places in braces: afterDays
 * with n = 7 reads 'After 7 days'. The rows for saving and loading failures take their {error}
 * from RowError. Some keys are reached by a computed name and not by a written one, so a search
 * for their use won't find them.
 */
import type { TextTemplate } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

/**
 * The keys default, granted, denied and unsupported must stay equal to the permission values,
 * because SystemNotificationsSection looks them up as texts[permission]. The section that shows
 * findSettings passes no value for {brand}, so that place depends on withBrand around the object.
 * The satisfies check makes sure that each entry is a valid text while keeping the exact keys
 * known. The English wording is also what the pane's tests search for, so changing a label here
 * means changing it there; the kinds of notifications, for instance, are counted by titles
 * starting with 'Task' or 'Needs'.
 */
export const generalTexts = withBrand({
  permissions: { zh: '权限', en: 'Permissions' },
  permission: { zh: '本机默认权限', en: 'Default permission on this computer' },
  permissionSub: {
    zh: '云主机上的任务默认使用完全访问，这台电脑上的任务默认使用这里的权限。每个任务都可以在输入框里单独更改。',
    en: 'Tasks on a cloud server default to full access; tasks on this computer start with this permission. You can change it for each task in the composer.',
  },
  fullAccess: {
    zh: '开启完全访问？Agent 执行命令不再请求批准，并且可以读取本项目的全部密钥（以环境变量注入，对话日志会打码）。',
    en: 'Turn on full access? The agent runs commands without asking for approval and can read all of this project’s secrets (injected as environment variables and masked in chat logs).',
  },
  language: { zh: '语言', en: 'Language' },
  languageSub: { zh: '应用界面使用的语言', en: 'Language for the app' },
  menuBar: { zh: '保留在菜单栏', en: 'Keep in the menu bar' },
  notificationArea: { zh: '保留在通知区域', en: 'Keep in the notification area' },
  traySub: {
    zh: '关闭窗口后继续接收任务通知',
    en: 'Keep getting task notifications after closing the window',
  },
  archive: { zh: '归档不活跃的对话', en: 'Archive inactive chats' },
  archiveSub: {
    zh: '一段时间没有新消息的对话会自动归档，可在工作区设置里找到',
    en: 'Chats with no new messages are archived; find them in Workspace settings',
  },
  autoArchive: { zh: '自动归档', en: 'Auto-archive' },
  never: { zh: '从不', en: 'Never' },
  afterDays: {
    zh: '{n} 天后',
    en: 'After {n} days',
  },
  saveFailed: { zh: '保存失败：{error}', en: 'Couldn’t save: {error}' },
  loadFailed: { zh: '读取失败：{error}', en: 'Couldn’t load: {error}' },

  // Messages sent while the agent works
  chat: { zh: '对话', en: 'Chat' },
  aboutChat: { zh: '对话说明', en: 'About chat' },
  chatInfo: {
    zh: 'Claude Code 和 Codex 支持运行中插话，其他 Harness 会改为排队。',
    en: 'Claude Code and Codex can take a message mid-turn. Other harnesses queue it instead.',
  },
  delivery: { zh: '运行中发送的消息', en: 'Messages sent mid-turn' },
  queue: { zh: '排队', en: 'Queue' },
  queueSub: {
    zh: '默认排队，本轮结束后按顺序发出。发送时可以让单条消息插话。',
    en: 'Default: queue until the turn ends, in order. You can steer a single message when sending.',
  },
  steer: { zh: '插话', en: 'Steer' },
  steerSub: {
    zh: '默认插话，立即插入当前这一轮。发送时可以让单条消息排队。',
    en: 'Default: steer into the current turn now. You can queue a single message when sending.',
  },
  conflict: {
    zh: '配置刚被其他地方修改，已刷新，请重试',
    en: 'Settings just changed elsewhere and were refreshed. Try again.',
  },

  // Notifications
  notifications: { zh: '系统通知', en: 'System notifications' },
  viewNotifications: { zh: '查看通知', en: 'View notifications' },
  allowNotifications: { zh: '允许系统通知', en: 'System notifications' },
  systemPermission: { zh: '系统权限', en: 'System permission' },
  default: { zh: '未请求', en: 'Not requested' },
  granted: { zh: '已允许', en: 'Allowed' },
  denied: { zh: '未允许', en: 'Not allowed' },
  unsupported: {
    zh: '不支持：这个浏览器不显示网页的通知',
    en: 'Not supported: this browser shows no notifications from web pages',
  },
  allow: { zh: '允许通知', en: 'Allow notifications' },
  systemSettings: { zh: '系统设置', en: 'System Settings' },
  requestFailed: {
    zh: '开启通知失败。请检查系统或浏览器的通知设置后重试。',
    en: 'Couldn’t turn on notifications. Check your system or browser notification settings and try again.',
  },
  findSettings: {
    zh: '请在系统或浏览器设置里允许或关闭 {brand} 的通知，再回到这里。',
    en: 'Allow or turn off notifications for {brand} in your system or browser settings, then come back here.',
  },
  done: { zh: '任务完成', en: 'Task completed' },
  attention: { zh: '需要你处理', en: 'Needs your attention' },
  attentionSub: { zh: '等待批准、补充信息或手动操作', en: 'Approval, input or manual action' },
  issues: { zh: '任务异常', en: 'Task issues' },
  issuesSub: {
    zh: '任务失败、中断，或定时任务已暂停',
    en: 'Failures, interruptions or paused schedules',
  },
} satisfies Record<string, TextTemplate>);
