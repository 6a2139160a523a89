import type { TextTemplate, TextValues } from '@qd/core/text.ts';
import { pluralWord } from '#kit/text/brand.ts';

/** The English "1 item", "2 items". */
export const items = ({ n = 0 }: TextValues) => `${n} ${pluralWord(n, 'item', 'items')}`;

export const libraryTexts = {
  plugins: { zh: '插件', en: 'Plugins' },
  skills: { zh: 'Skill', en: 'Skills' },
  plugin: { zh: '插件', en: 'Plugin' },
  skill: { zh: 'Skill', en: 'Skill' },
  personalWorkspace: { zh: '个人工作区', en: 'Personal workspace' },
  location: { zh: '位置', en: 'Location' },
  cloudShared: { zh: '云端共享', en: 'Cloud shared' },
  deviceOnly: { zh: '仅此设备', en: 'Device only' },
  thisDevice: { zh: '{name} · 这台设备', en: '{name} · This device' },
  syncFromDevice: { zh: '从设备同步', en: 'Sync from device' },
  cloudContext: {
    zh: '启用后，这个工作区的云端任务就能使用。',
    en: 'Enabled items are available to cloud tasks in this workspace.',
  },
  deviceContext: {
    zh: '这里的开关只影响这台设备，没有共享的内容只留在这台设备上。',
    en: 'Local switches affect this device only. Unshared items stay on this device.',
  },
  online: { zh: '在线', en: 'Online' },
  offline: { zh: '离线 · 显示上次上报的内容', en: 'Offline · Last known inventory' },
  stopSync: { zh: '停止同步这台设备', en: 'Stop syncing this device' },
  startSync: { zh: '同步这台设备', en: 'Sync this device' },
  search: { zh: '搜索插件、Skill 或 MCP', en: 'Search plugins, skills or MCPs' },
  closeSearch: { zh: '清除并关闭搜索', en: 'Clear and close search' },
  closeSearchTip: { zh: '关闭搜索', en: 'Close search' },
  noMatches: { zh: '没有匹配的内容', en: 'No matches' },
  clearSearch: { zh: '清除搜索', en: 'Clear search' },
  nothing: { zh: '这里还没有内容', en: 'Nothing here yet' },
  installedInCloud: { zh: '在云端安装', en: 'Installed in cloud' },
  includesHooks: { zh: '含 hooks', en: 'Includes hooks' },
  cloudVersion: { zh: '云端 v{v}', en: 'Cloud v{v}' },
  locked: { zh: '请在那台设备的客户端里修改', en: 'Change this in the app on that device' },
  enable: { zh: '启用 {name}（{scope}）', en: 'Enable {name} for {scope}' },
  manage: { zh: '管理 {name}', en: 'Manage {name}' },
  cloudTasks: { zh: '云端任务', en: 'Cloud tasks' },
  savedCloud: {
    zh: '已保存，云端任务下一轮生效。',
    en: 'Saved. Cloud tasks load this setting on their next turn.',
  },
  savedDevice: {
    zh: '已保存，只对这台设备上的本机任务生效。',
    en: 'Saved for local tasks on this device only.',
  },
  wentWrong: { zh: '操作失败：{why}', en: 'Something went wrong: {why}' },
  availableIn: { zh: '可用范围', en: 'Available in' },
  cloudTasksHere: { zh: '这个工作区的云端任务', en: 'Cloud tasks in this workspace' },
  source: { zh: '来源', en: 'Source' },
  installedOnDevice: { zh: '安装在这台设备上', en: 'Installed on this device' },
  plaintextNote: {
    zh: '这份配置里有明文密钥。请先改为引用工作区密钥，再同步。',
    en: 'This configuration contains a plaintext secret. Use a workspace secret reference before syncing.',
  },
  localPathNote: {
    zh: '用到了这台设备上的路径，只能在这台设备上使用。',
    en: 'Uses a local device path and is available on this device only.',
  },
  cloudFoot: {
    zh: '停止共享会删除云端的副本，设备上已安装的会保留。',
    en: 'Stopping sharing removes the cloud copy. Device installations are kept.',
  },
  deviceFoot: {
    zh: '同步只上传所选内容，不会安装到其他设备。',
    en: 'Sync uploads only selected items. It does not install them on other devices.',
  },
  stopSharing: { zh: '停止共享', en: 'Stop sharing' },
  editConfiguration: { zh: '编辑配置', en: 'Edit configuration' },
  syncToWorkspace: { zh: '同步到工作区', en: 'Sync to workspace' },
  stopSharingTitle: { zh: '停止共享 {name}？', en: 'Stop sharing {name}?' },
  stopSharingText: {
    zh: '之后的云端任务不再加载它。设备上的安装和设置不变。',
    en: 'New cloud tasks will no longer load it. Device installations and local settings stay as they are.',
  },
  sharingStopped: {
    zh: '已停止共享，设备上已安装的会保留。',
    en: 'Sharing stopped. Device installations are kept.',
  },
  imported: {
    zh: '已导入 {n} 项，需要时在列表里启用。',
    en: (values) => `Imported ${items(values)}. Enable from the list when needed.`,
  },
  added: { zh: '已添加 {name}', en: 'Added {name}' },
  dismiss: { zh: '关闭', en: 'Dismiss' },
  workspace: { zh: '工作区', en: 'Workspace' },
  mcp: { zh: 'MCP', en: 'MCP' },
} satisfies Record<string, TextTemplate>;
