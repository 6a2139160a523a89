import type { TextPair } from '@qd/core/text.ts';

// Every shortcut of the interface. The order of the rows is that in which a key press looks for its
// handler, and that of the help list and the command menu.

export const SHORTCUT_GROUPS = [
  { id: 'gen', zh: '常规', en: 'General' },
  { id: 'chat', zh: '对话', en: 'Chats' },
  { id: 'input', zh: '输入与发送', en: 'Composer' },
  { id: 'run', zh: '运行与审批', en: 'Runs and approvals' },
  { id: 'work', zh: '工作区与面板', en: 'Workspace and panels' },
  { id: 'split', zh: '分屏', en: 'Split view' },
  { id: 'mouse', zh: '鼠标', en: 'Mouse' },
] as const satisfies readonly (TextPair & { id: string })[];

interface ShortcutRow extends TextPair {
  id: string;
  group: (typeof SHORTCUT_GROUPS)[number]['id'];
  /** Key combinations, the main one first. */
  keys?: readonly string[];
  /** More combinations, for browsers that keep some of the others for themselves. */
  web?: readonly string[];
  /** Where a plain key acts. The last three only describe when the handler is there. */
  context?: 'composer' | 'menu' | 'running' | 'approval' | 'questions';
  /** `false` leaves the row out of the help list. */
  show?: false;
  /** The modifiers of a click. */
  mouse?: readonly ('Alt' | 'Mod')[];
  /** The row only describes what another component handles by itself. */
  display?: true;
  /** Why the shortcut does nothing yet. */
  pending?: TextPair;
}

const rows = [
  { id: 'palette', group: 'gen', zh: '命令菜单', en: 'Command menu', keys: ['Mod+Shift+P'] },
  { id: 'help', group: 'gen', zh: '键盘快捷键', en: 'Keyboard shortcuts', keys: ['Mod+/'] },
  { id: 'settings', group: 'gen', zh: '打开设置', en: 'Open settings', keys: ['Mod+,'] },
  {
    id: 'sidebar',
    group: 'gen',
    zh: '显示 / 隐藏侧栏',
    en: 'Toggle sidebar',
    keys: ['Mod+\\', 'Mod+B'],
  },
  { id: 'back', group: 'gen', zh: '后退', en: 'Go back', keys: ['Mod+['] },
  { id: 'forward', group: 'gen', zh: '前进', en: 'Go forward', keys: ['Mod+]'] },
  { id: 'inbox', group: 'gen', zh: '通知', en: 'Notifications', keys: ['Mod+Alt+U'] },
  {
    id: 'appearance',
    group: 'gen',
    zh: '切换显示模式（浅色 / 深色 / 跟随系统）',
    en: 'Cycle display mode (light / dark / system)',
    keys: ['Mod+Shift+L'],
  },
  { id: 'update', group: 'gen', zh: '检查更新', en: 'Check for updates', show: false },

  { id: 'newChat', group: 'chat', zh: '新对话', en: 'New chat', keys: ['Mod+N', 'Mod+Shift+O'] },
  {
    id: 'newLoose',
    group: 'chat',
    zh: '新对话（不在任何项目中）',
    en: 'New chat outside a project',
    keys: ['Mod+Alt+O'],
  },
  { id: 'search', group: 'chat', zh: '搜索对话', en: 'Search chats', keys: ['Mod+K'] },
  {
    id: 'prevChat',
    group: 'chat',
    zh: '上一个对话（分屏时为上一个窗格）',
    en: 'Previous chat (previous pane in split view)',
    keys: ['Mod+Shift+[', 'Ctrl+Shift+Tab'],
    web: ['Alt+Up'],
  },
  {
    id: 'nextChat',
    group: 'chat',
    zh: '下一个对话（分屏时为下一个窗格）',
    en: 'Next chat (next pane in split view)',
    keys: ['Mod+Shift+]', 'Ctrl+Tab'],
    web: ['Alt+Down'],
  },
  {
    id: 'gotoChat',
    group: 'chat',
    zh: '打开第 1–9 个对话',
    en: 'Go to chat 1–9',
    keys: ['Mod+Digit'],
    web: ['Ctrl+Digit'],
  },
  {
    id: 'needsYou',
    group: 'chat',
    zh: '下一个等你处理的对话',
    en: 'Next chat that needs you',
    keys: ['Mod+Alt+A'],
  },
  {
    id: 'clearUnread',
    group: 'chat',
    zh: '全部标为已读',
    en: 'Clear all unread',
    keys: ['Shift+Esc'],
  },
  { id: 'rename', group: 'chat', zh: '重命名对话', en: 'Rename chat', keys: ['Mod+Alt+R'] },
  { id: 'pin', group: 'chat', zh: '置顶 / 取消置顶', en: 'Pin or unpin chat', keys: ['Mod+Alt+P'] },
  {
    id: 'read',
    group: 'chat',
    zh: '标为未读 / 已读',
    en: 'Mark as unread or read',
    keys: ['Mod+Shift+U'],
  },
  { id: 'archive', group: 'chat', zh: '归档对话', en: 'Archive chat', keys: ['Mod+Shift+A'] },
  { id: 'copyLink', group: 'chat', zh: '复制对话链接', en: 'Copy chat link', keys: ['Mod+Alt+L'] },
  {
    id: 'copyDir',
    group: 'chat',
    zh: '复制工作目录',
    en: 'Copy working directory',
    keys: ['Mod+Shift+C'],
  },
  {
    id: 'copyMd',
    group: 'chat',
    zh: '复制为 Markdown',
    en: 'Copy as Markdown',
    keys: ['Mod+Alt+Shift+C'],
  },
  {
    id: 'sideChat',
    group: 'chat',
    zh: '新建 / 收起侧聊',
    en: 'Open or hide side chat',
    keys: ['Mod+Alt+S'],
  },
  {
    id: 'close',
    group: 'chat',
    zh: '关闭当前对话（分屏时关闭当前窗格）',
    en: 'Close current chat (current pane in split view)',
    keys: ['Mod+W'],
  },
  { id: 'parent', group: 'chat', zh: '回到父会话', en: 'Go to parent chat', show: false },
  {
    id: 'forkSame',
    group: 'chat',
    zh: '在当前工作树中分叉对话',
    en: 'Fork chat in same worktree',
    show: false,
  },
  {
    id: 'forkNew',
    group: 'chat',
    zh: '在新工作树中分叉对话',
    en: 'Fork chat in new worktree',
    show: false,
  },
  {
    id: 'forkBlank',
    group: 'chat',
    zh: '在当前工作树中新建对话',
    en: 'New chat in this worktree',
    show: false,
  },
  {
    id: 'newWindow',
    group: 'chat',
    zh: '在新窗口 / 新标签页打开对话',
    en: 'Open chat in new window or tab',
    show: false,
  },
  {
    id: 'move',
    group: 'chat',
    zh: '在本机继续 / 移到云主机',
    en: 'Continue on this computer / Move to cloud server',
    show: false,
  },
  { id: 'delete', group: 'chat', zh: '永久删除对话', en: 'Delete chat permanently', show: false },

  { id: 'send', group: 'input', zh: '发送', en: 'Send', keys: ['Enter'], display: true },
  {
    id: 'newline',
    group: 'input',
    zh: '换行',
    en: 'New line',
    keys: ['Shift+Enter'],
    display: true,
  },
  {
    id: 'sendOther',
    group: 'input',
    zh: '运行中用另一种方式发送（排队 ↔ 插话）',
    en: 'While running, send the other way (queue ↔ steer)',
    keys: ['Mod+Enter'],
  },
  {
    id: 'editLast',
    group: 'input',
    zh: '修改上一条消息（输入框为空时）',
    en: 'Edit your last message (empty composer)',
    keys: ['Up'],
    context: 'composer',
  },
  {
    id: 'attach',
    group: 'input',
    zh: '添加文件或图片',
    en: 'Add files or images',
    keys: ['Mod+U'],
  },
  {
    id: 'voice',
    group: 'input',
    zh: '听写',
    en: 'Dictate',
    keys: ['Ctrl+Shift+V'],
    pending: {
      zh: '听写即将开放，现在按了没有反应',
      en: 'Dictation is coming soon. This shortcut does nothing yet.',
    },
  },
  { id: 'model', group: 'input', zh: '选择模型', en: 'Open model picker', keys: ['Ctrl+Shift+M'] },
  {
    id: 'effort',
    group: 'input',
    zh: '选择智力（推理强度）',
    en: 'Open effort menu',
    keys: ['Ctrl+Shift+I'],
  },
  {
    id: 'perm',
    group: 'input',
    zh: '选择权限',
    en: 'Open permission menu',
    keys: ['Ctrl+Shift+S'],
  },
  {
    id: 'project',
    group: 'input',
    zh: '选择项目',
    en: 'Open project picker',
    keys: ['Mod+Alt+Shift+O'],
  },
  {
    id: 'projectN',
    group: 'input',
    zh: '新对话页选择第 1–9 个项目',
    en: 'Pick project 1–9 on the new chat page',
    keys: ['Mod+Alt+Digit'],
  },
  { id: 'newProject', group: 'input', zh: '新建项目', en: 'New project', keys: ['Mod+O'] },
  {
    id: 'where',
    group: 'input',
    zh: '选择运行位置（本机 / 云主机）',
    en: 'Choose where to run (this computer / cloud server)',
    show: false,
  },
  { id: 'branch', group: 'input', zh: '选择分支', en: 'Choose branch', show: false },
  {
    id: 'menuPick',
    group: 'input',
    zh: '在打开的菜单中选择第 1–9 项',
    en: 'Choose item 1–9 in an open menu',
    keys: ['Digit'],
    context: 'menu',
  },

  {
    id: 'stop',
    group: 'run',
    zh: '停止当前任务',
    en: 'Stop the running task',
    keys: ['Esc'],
    context: 'running',
  },
  {
    id: 'approve',
    group: 'run',
    zh: '批准请求',
    en: 'Approve request',
    keys: ['Enter', '1'],
    context: 'approval',
  },
  {
    id: 'approveAlways',
    group: 'run',
    zh: '批准并不再询问',
    en: 'Approve and don’t ask again',
    keys: ['2'],
    context: 'approval',
  },
  {
    id: 'decline',
    group: 'run',
    zh: '拒绝请求',
    en: 'Decline request',
    keys: ['Esc', '3'],
    context: 'approval',
  },
  {
    id: 'questionPick',
    group: 'run',
    zh: '多题审批：选当前题第 1–9 个选项',
    en: 'Questions: pick option 1–9 on the current question',
    keys: ['Digit'],
    context: 'questions',
    show: false,
  },
  {
    id: 'questionNext',
    group: 'run',
    zh: '多题审批：确认 / 下一题',
    en: 'Questions: confirm / next question',
    keys: ['Enter'],
    context: 'questions',
    show: false,
  },
  {
    id: 'questionSkip',
    group: 'run',
    zh: '多题审批：跳过整卡',
    en: 'Questions: skip the whole card',
    keys: ['Esc'],
    context: 'questions',
    show: false,
  },
  {
    id: 'copyReply',
    group: 'run',
    zh: '复制最后一条回复',
    en: 'Copy the last response',
    show: false,
  },
  {
    id: 'forkHere',
    group: 'run',
    zh: '从最后一条回复分叉',
    en: 'Fork from the last response',
    show: false,
  },
  {
    id: 'runLog',
    group: 'run',
    zh: '展开 / 收起运行过程',
    en: 'Expand or collapse the run log',
    show: false,
  },
  {
    id: 'takeOver',
    group: 'run',
    zh: '接管云主机',
    en: 'Take control of the cloud server',
    show: false,
  },
  { id: 'newSched', group: 'run', zh: '新建定时任务', en: 'New scheduled task', show: false },

  { id: 'files', group: 'work', zh: '文件', en: 'Files', keys: ['Mod+Shift+E'] },
  { id: 'changes', group: 'work', zh: '改动', en: 'Changes', keys: ['Ctrl+Shift+G'] },
  { id: 'preview', group: 'work', zh: '网页预览', en: 'Web preview', keys: ['Mod+Shift+B'] },
  { id: 'computer', group: 'work', zh: '云主机', en: 'Cloud server', keys: ['Ctrl+`'] },
  {
    id: 'computerFull',
    group: 'work',
    zh: '全屏查看云主机',
    en: 'Cloud server full view',
    keys: ['Mod+Shift+F'],
  },
  { id: 'rightPanel', group: 'work', zh: '右侧面板', en: 'Right panel', keys: ['Mod+Alt+\\'] },

  {
    id: 'splitCycle',
    group: 'split',
    zh: '切换分屏布局（单窗 → 2 → 4 → 6 屏）',
    en: 'Cycle layout (single → 2 → 4 → 6 panes)',
    keys: ['Mod+Shift+\\'],
  },
  {
    id: 'paneOut',
    group: 'split',
    zh: '把当前窗格移出分屏',
    en: 'Take current pane out of split view',
    keys: ['Mod+Ctrl+W'],
  },
  { id: 'split2', group: 'split', zh: '分屏：2 屏', en: 'Split view: 2 panes', show: false },
  { id: 'split4', group: 'split', zh: '分屏：4 屏', en: 'Split view: 4 panes', show: false },
  { id: 'split6', group: 'split', zh: '分屏：6 屏', en: 'Split view: 6 panes', show: false },
  { id: 'splitExit', group: 'split', zh: '退出分屏', en: 'Exit split view', show: false },

  {
    id: 'altClick',
    group: 'mouse',
    zh: '侧栏对话加入分屏',
    en: 'Add a sidebar chat to split view',
    mouse: ['Alt'],
    display: true,
  },
  {
    id: 'modClick',
    group: 'mouse',
    zh: '侧栏对话在新窗口打开',
    en: 'Open a sidebar chat in a new window',
    mouse: ['Mod'],
    display: true,
  },
  {
    id: 'pvClick',
    group: 'mouse',
    zh: '在浏览器中打开预览链接',
    en: 'Open a preview link in the browser',
    mouse: ['Mod'],
    display: true,
  },
] as const satisfies readonly ShortcutRow[];

export type ShortcutId = (typeof rows)[number]['id'];

export interface ShortcutDef extends ShortcutRow {
  id: ShortcutId;
}

export const SHORTCUTS: readonly ShortcutDef[] = rows;
