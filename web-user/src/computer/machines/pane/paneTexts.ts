/*
 * Holds the wording of the machines pane in Chinese and English, apart from the code that decides
 * when to show it. Entries with a name in braces are templates, to be filled before they are
 * shown; the others can be translated as they stand. The policy hook takes its notices from here:
 * the saved text after a change went through, and the general failure text when the host gave no
 * reason of its own to show.
 */
import type { TextPair } from '@qd/core/text.ts';

/**
 * The check against Record makes each entry carry both languages, yet keeps the exact keys, so a
 * misspelt key fails to compile. A placeholder must have the same name in both languages, because
 * one set of values fills the pair. Some wording depends on code elsewhere: scopeWaits repeats the
 * label of the custom scope in execScopeTexts, title repeats the label under which the pane is
 * registered, and older says "offline" and "same name" because groupMachineRecords folds just such
 * records. Single quotes keep ${VAR} literal; in backticks it would be an interpolation.
 */
export const paneTexts = {
  title: { zh: '机器', en: 'Machines' },
  loadFailed: { zh: '读取机器失败：{err}', en: 'Couldn’t load machines: {err}' },
  none: { zh: '还没有机器', en: 'No machines yet' },
  noneDesc: {
    zh: '开通云主机，或在电脑上安装客户端后，机器会出现在这里。',
    en: 'Get a cloud server or install the app on a computer, and machines appear here.',
  },
  older: { zh: '另有 {n} 条同名的离线记录', en: '{n} more offline records with the same name' },
  olderWhy: {
    zh: '多是重装客户端后重新登记留下的；不再用的可以点进去移除',
    en: 'Usually left behind after reinstalling the app. Open one to remove it if you no longer use it.',
  },
  show: { zh: '显示', en: 'Show' },
  hide: { zh: '收起', en: 'Hide' },
  all: { zh: '所有机器', en: 'All machines' },
  rename: { zh: '修改名称', en: 'Rename' },

  // What a machine may do
  editHere: {
    zh: '本机授权请在这台设备的客户端修改。',
    en: 'Change local permissions in the app on this device.',
  },
  editThere: {
    zh: '仅可在这台设备上修改执行授权。',
    en: 'Execution access can only be changed on this device.',
  },
  policyFailed: { zh: '读取执行授权失败：{err}', en: 'Couldn’t load execution access: {err}' },
  saved: { zh: '已保存。新任务立即生效。', en: 'Saved. Applies to new tasks immediately.' },
  saveFailed: { zh: '保存失败，请稍后重试', en: 'Couldn’t save. Try again shortly' },
  access: { zh: '执行授权', en: 'Execution access' },
  allow: { zh: '允许执行', en: 'Allow execution' },
  allowDesc: {
    zh: '云端 Agent 可在这台机器运行工具',
    en: 'Cloud agents can run tools on this machine',
  },
  stopTitle: { zh: '停止允许执行？', en: 'Stop allowing execution?' },
  stopDesc: {
    zh: '使用这台设备的任务会暂停，设备上的文件保留。',
    en: 'Tasks using this device will pause. Local files are kept.',
  },
  stop: { zh: '停止允许', en: 'Stop allowing' },
  scope: { zh: '访问范围', en: 'Access scope' },
  scopeWaits: {
    zh: '添加第一个目录后改为「指定目录」，在那之前仍是「{scope}」。',
    en: 'Add a folder to switch to Selected folders. Until then, the scope stays “{scope}”.',
  },
  folderPath: { zh: '目录路径', en: 'Folder path' },
  addFolder: { zh: '添加目录', en: 'Add folder' },
  sensitive: { zh: '敏感位置', en: 'Sensitive locations' },
  sensitiveDesc: {
    zh: '例如 SSH、钥匙串与系统配置',
    en: 'For example, SSH, keychains and system settings',
  },
  permissions: { zh: '任务权限', en: 'Task permissions' },
  cap: { zh: '权限上限', en: 'Permission limit' },
  capDesc: { zh: '任务权限不会超过这里', en: 'Task permissions cannot exceed this limit' },
  secrets: { zh: '可下发的密钥', en: 'Allowed secrets' },
  noSecrets: { zh: '工作区还没有密钥', en: 'No workspace secrets yet' },
  env: { zh: '环境变量覆盖', en: 'Environment overrides' },
  envName: { zh: '变量名', en: 'Variable name' },
  envValue: { zh: '变量值', en: 'Variable value' },
  envValueHint: { zh: '值或 ${VAR}', en: 'Value or ${VAR}' },
  noEnv: { zh: '没有覆盖', en: 'No overrides' },

  // What else there is to it
  log: { zh: '执行记录', en: 'Execution log' },
  viewLog: { zh: '查看执行记录', en: 'View execution log' },
  openLog: { zh: '查看记录', en: 'View log' },
  plugins: { zh: '插件与 Skills', en: 'Plugins & skills' },
  managePlugins: { zh: '管理这台设备的插件', en: 'Manage this device’s plugins' },
  pluginsDesc: {
    zh: '在统一插件入口查看来源和共享范围',
    en: 'View sources and sharing in Plugins',
  },
  openPlugins: { zh: '查看插件', en: 'View plugins' },
  device: { zh: '设备管理', en: 'Device management' },
  remove: { zh: '移除设备', en: 'Remove device' },
  removeCurrent: { zh: '当前设备请通过退出账号移除', en: 'Sign out to remove the current device' },
  removeDesc: {
    zh: '凭据会失效，正在运行的任务会断开',
    en: 'Revokes access and disconnects running tasks',
  },
  removeTitle: { zh: '移除「{name}」？', en: 'Remove “{name}”?' },
  removeWarning: {
    zh: '设备凭据立即失效，任务会断开。重新连接需要在这台设备上登录。',
    en: 'Access is revoked immediately and tasks disconnect. Sign in on that device to reconnect.',
  },

  // Its name
  renameTitle: { zh: '修改机器名称', en: 'Rename machine' },
  nameHint: {
    zh: '显示在机器列表和运行环境里',
    en: 'Shown in the machine list and run environment',
  },
  renamed: { zh: '已改名为 {name}', en: 'Renamed to {name}' },
} satisfies Record<string, TextPair>;
