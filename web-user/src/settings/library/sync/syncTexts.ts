/*
 * Wording in Chinese and English for taking items from a device into a workspace's library, from
 * the choice of a device to the outcome of each item. An entry holds one value per language, and a
 * value is either a string or a function of the values. Strings mark where a value goes with a
 * name in braces, such as {n}, {v}, {ref} or {why}, so whoever shows an entry has to pass its
 * values under these names. Where English needs a counted phrase, the entry hands its values to
 * `items` instead.
 */
import type { TextTemplate } from '@qd/core/text.ts';
import { items } from '../libraryTexts.ts';

/**
 * `satisfies` checks the shape of each entry but keeps the exact key names, which an annotation as
 * Record<string, TextTemplate> would lose, and with it the error for a misspelt key. A placeholder
 * is filled by name, so renaming one means changing both languages and the callers: `partlySynced`
 * with ok 3 and bad 1 reads "3 synced, 1 incomplete" in English. `cloudKept` and `cloudRemoved`
 * wrap another message as {why}, and they say opposite things about the cloud version: the first
 * that it is still there, the second that it is gone and a retry uploads again.
 */
export const syncTexts = {
  sourceDevice: { zh: '来源设备', en: 'Source device' },
  syncTo: { zh: '同步到', en: 'Sync to' },
  scanNote: {
    zh: '由所选设备的客户端在本机扫描，只有选中的内容会上传到这个工作区。',
    en: 'The selected device’s client scans locally. Only selected items upload to this workspace.',
  },
  onServer: {
    zh: '请在服务器上用 qd-helper inventory 命令扫描和同步。',
    en: 'Scan and sync on the server with the qd-helper inventory command.',
  },
  onCloudServer: {
    zh: '云主机会自动上报已安装的内容。在「位置」里选择它即可查看。',
    en: 'The cloud server reports its own inventory. Pick it under Location to view it.',
  },
  deviceOffline: { zh: '设备离线', en: 'Device offline' },
  openClient: {
    zh: '在这台设备上打开客户端，登录同一账号后即可扫描。',
    en: 'Open the client on this device and sign in to the same account to scan.',
  },
  scanDevice: { zh: '扫描设备', en: 'Scan device' },
  scanning: { zh: '正在扫描设备…', en: 'Reading device inventory…' },
  found: { zh: '找到 {n} 项', en: (values) => `Found ${items(values)}` },
  unselectedStay: { zh: '未选中的留在这台设备上', en: 'Unselected items stay on this device' },
  alreadyShared: { zh: '已共享', en: 'Already shared' },
  localPath: { zh: '使用本机路径', en: 'Uses a local path' },
  secretRequired: { zh: '需要引用密钥', en: 'Secret reference required' },
  useSecret: { zh: '引用密钥', en: 'Use secret reference' },
  workspaceSecret: { zh: '工作区密钥', en: 'Workspace secret' },
  onlyReference: {
    zh: '只同步变量引用，明文不会上传。',
    en: 'Only the variable reference is synced. The plaintext value is never uploaded.',
  },
  useReference: { zh: '使用引用', en: 'Use reference' },
  addSecret: { zh: '添加工作区密钥', en: 'Add workspace secret' },
  cloudHasVersion: { zh: '云端已有 v{v}', en: 'Cloud has v{v}' },
  cloudHasName: { zh: '云端已有同名项', en: 'Cloud has an item with this name' },
  keepCloud: { zh: '保留云端版本', en: 'Keep cloud version' },
  useDevice: { zh: '使用设备版本', en: 'Use device version' },
  allowHooks: {
    zh: '允许所选插件的 hooks 在云端任务中运行',
    en: 'Allow selected plugin hooks to run in cloud tasks',
  },
  hooksNote: {
    zh: 'hooks 可以在工具调用前后执行命令。',
    en: 'Hooks can run commands before or after tool calls.',
  },
  reviewHooks: { zh: '查看 hooks', en: 'Review hooks' },
  willSync: { zh: '将同步 {n} 项', en: (values) => `Will sync ${items(values)}` },
  syncSelected: { zh: '同步所选', en: 'Sync selected' },
  syncing: { zh: '正在同步所选内容…', en: 'Syncing selected items…' },
  syncingNote: {
    zh: '完成后，这个工作区的云端任务就能使用。',
    en: 'They will be available to cloud tasks in this workspace.',
  },
  working: { zh: '正在处理…', en: 'Working…' },
  synced: { zh: '已同步 {n} 项', en: (values) => `Synced ${items(values)}` },
  partlySynced: { zh: '已同步 {ok} 项，{bad} 项未完成', en: '{ok} synced, {bad} incomplete' },
  doneNote: {
    zh: '云端任务下一轮就会加载。设备上的安装和开关不变。',
    en: 'Cloud tasks load these on their next turn. Device installations and switches are unchanged.',
  },
  retryIncomplete: { zh: '重试未完成的', en: 'Retry incomplete' },
  viewCloud: { zh: '查看云端共享', en: 'View cloud shared' },
  cancelled: {
    zh: '已在确认时取消，没有上传。',
    en: 'Cancelled in the confirmation. Not uploaded.',
  },
  stillPlaintext: {
    zh: '配置里仍有明文密钥。请在这台设备上改成 {ref}，再重试。',
    en: 'The configuration still has a plaintext secret. Change it to {ref} on this device, then retry.',
  },
  hooksFirst: { zh: '请先允许 hooks 运行。', en: 'Allow hooks to run first.' },
  nameTaken: {
    zh: '云端已有同名项，没有上传。',
    en: 'Cloud already has an item with this name. Not uploaded.',
  },
  noSuchSecret: {
    zh: '引用的工作区密钥不存在，没有上传。',
    en: 'The referenced workspace secret doesn’t exist. Not uploaded.',
  },
  itemGone: {
    zh: '设备上找不到这一项，可能已被移动或删除。',
    en: 'This item wasn’t found on the device. It may have been moved or deleted.',
  },
  cloudKept: { zh: '删除云端版本失败：{why}', en: 'Couldn’t remove the cloud version: {why}' },
  cloudRemoved: {
    zh: '{why}（云端版本已删除，重试即可重新上传。）',
    en: '{why} (The cloud version was removed. Retry to upload again.)',
  },
} satisfies Record<string, TextTemplate>;
