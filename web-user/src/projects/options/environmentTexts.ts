import type { TextPair } from '@qd/core/text.ts';

export const projectEnvironmentTexts = {
  env: { zh: '环境', en: 'Environment' },
  editEnv: { zh: '编辑环境', en: 'Edit environment' },
  setup: { zh: '安装脚本', en: 'Setup script' },
  setupSub: {
    zh: '创建环境和依赖变化时运行，结果会被缓存。',
    en: 'Runs when the environment is created or dependencies change; the result is cached.',
  },
  start: { zh: '启动命令', en: 'Start command' },
  startSub: { zh: '每次唤醒环境后自动运行。', en: 'Runs after each wake-up.' },
  unset: { zh: '未设置', en: 'Not set' },
  empty: { zh: '（空）', en: '(empty)' },

  // Secrets and variables
  vars: { zh: '密钥与环境变量', en: 'Secrets & variables' },
  projectVars: { zh: '项目级密钥与环境变量', en: 'Project secrets & variables' },
  projectCount: {
    zh: '项目级 · {n} 项，与 Workspace 同名时以这里为准',
    en: 'Project · {n}, overrides workspace values with the same name',
  },
  bulk: { zh: '批量添加', en: 'Bulk add' },
  addVar: { zh: '添加密钥或变量', en: 'Add secret or variable' },
  overrides: { zh: '覆盖 Workspace', en: 'Overrides workspace' },
  editOf: { zh: '编辑 {name}', en: 'Edit {name}' },
  editInSettings: { zh: '在设置中编辑', en: 'Edit in Settings' },
  deleteOf: { zh: '删除 {name}', en: 'Delete {name}' },
  noOwn: { zh: '还没有项目级变量。', en: 'No project variables yet.' },
  readFailed: { zh: '读取失败：{error}', en: 'Couldn’t load: {error}' },
  delConfirm: {
    zh: '删除 {name}？已运行的环境需要重启后才会生效。',
    en: 'Delete {name}? Running environments pick this up after a restart.',
  },
  delFailed: { zh: '删除失败：{error}', en: 'Couldn’t delete: {error}' },
  inheritedCount: { zh: '继承自 Workspace · {n} 项', en: 'Inherited from workspace · {n}' },
  manage: { zh: '在设置中管理', en: 'Manage in Settings' },
  inherited: { zh: '继承自 Workspace', en: 'Inherited from workspace' },
  overridden: { zh: '已被项目覆盖', en: 'Overridden here' },
} satisfies Record<string, TextPair>;
