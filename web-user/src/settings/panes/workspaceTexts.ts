import type { TextTemplate } from '@qd/core/text.ts';

export const workspaceTexts = {
  workspaceName: { zh: '工作区名称', en: 'Workspace name' },
  untitled: { zh: '未命名', en: 'Untitled' },
  projects: { zh: '项目', en: 'Projects' },
  projectCount: {
    zh: '{n} 个项目',
    en: '{n} projects',
  },
  loadFailed: { zh: '读取失败：{error}', en: 'Couldn’t load: {error}' },
  members: { zh: '成员', en: 'Members' },
  team: {
    zh: '团队工作区 · 成员管理即将开放',
    en: 'Team workspace · member management coming soon',
  },
  justYou: { zh: '只有你 · 所有者', en: 'Just you · owner' },
  notOwner: { zh: '个人工作区 · 你不是所有者', en: 'Personal workspace · you’re not the owner' },
  rename: { zh: '重命名工作区', en: 'Rename workspace' },
  emptyName: { zh: '名称不能为空', en: 'Name can’t be empty' },
  comingSoon: {
    zh: '暂未开放：后端还在实现中，上线后自动可用',
    en: 'Coming soon. It turns on automatically once the server side ships.',
  },

  // Projects
  noProjects: { zh: '还没有项目', en: 'No projects yet' },
  projectList: { zh: '工作区的项目', en: 'Workspace projects' },
  noSource: { zh: '未关联仓库或文件夹', en: 'No repository or folder linked' },
  projectSettings: { zh: '项目设置', en: 'Project settings' },
  settingsOf: { zh: '{name} 的项目设置', en: 'Project settings for {name}' },

  // Archived chats
  archived: { zh: '已归档对话', en: 'Archived chats' },
  loadingArchived: { zh: '正在加载已归档对话…', en: 'Loading archived chats…' },
  noArchived: { zh: '没有已归档的对话', en: 'No archived chats' },
  archivedAgo: { zh: '{ago}归档', en: 'Archived {ago}' },
  noProject: { zh: '无项目', en: 'No project' },
  projectDeleted: { zh: '（项目已删除）', en: '(project deleted)' },
  deleteForever: { zh: '永久删除', en: 'Delete permanently' },
  cantOpen: {
    zh: '暂时打不开这个对话，请在侧栏里找。',
    en: 'Can’t open this session right now. Find it in the sidebar.',
  },
  deleteQuestion: {
    zh: '永久删除「{title}」？对话记录不可恢复，项目文件不受影响。',
    en: 'Delete “{title}” permanently? The chat history can’t be recovered. Project files aren’t affected.',
  },
  notArchived: {
    zh: '这个对话已经恢复，没有删除',
    en: 'This chat was restored meanwhile, so it wasn’t deleted',
  },
  deleted: { zh: '已删除「{title}」', en: 'Deleted “{title}”' },
  actionFailed: { zh: '操作失败：{error}', en: 'Something went wrong: {error}' },
  archivedFailed: {
    zh: '加载已归档对话失败：{error}',
    en: 'Couldn’t load archived chats: {error}',
  },
  refreshFailedAfter: {
    zh: '{done}，不用再操作一次。但列表刷新失败：{error}。当前显示上次加载的结果。',
    en: '{done} — no need to do it again. But the list couldn’t refresh: {error}. Showing the last loaded results.',
  },
  refreshFailed: {
    zh: '列表刷新失败：{error}。当前显示上次加载的结果。',
    en: 'The list couldn’t refresh: {error}. Showing the last loaded results.',
  },
} satisfies Record<string, TextTemplate>;
