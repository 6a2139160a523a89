import type { TextPair, TextTemplate } from '@qd/core/text.ts';

export const reviewTexts = {
  title: { zh: '确认环境', en: 'Review environment' },
  later: { zh: '稍后处理', en: 'Respond later' },
  collapse: { zh: '收起', en: 'Collapse' },
  lead: { zh: '确认环境后继续', en: 'Confirm the environment to continue' },
  finish: { zh: '完成确认', en: 'Finish review' },

  // Setup and start
  scripts: {
    zh: '以下内容由 AI 根据仓库生成。安装脚本在创建环境和依赖变化时运行，启动命令在每次唤醒后运行。云端环境只能访问公网。',
    en: 'AI generated these from the repository. The install script runs on creation and when dependencies change; the start command runs after each wake-up. The cloud environment can only reach the public internet.',
  },
  setup: { zh: '安装脚本', en: 'Setup script' },
  start: { zh: '启动命令', en: 'Start command' },
  notSet: { zh: '未设置', en: 'Not set' },
  editOf: { zh: '编辑{label}', en: 'Edit {label}' },
  doneEditing: { zh: '完成编辑', en: 'Done editing' },

  // Secrets and variables
  secrets: {
    zh: '密钥只保存在这个环境里，运行时以环境变量注入，对话日志会打码。',
    en: 'Secrets stay in this environment and are injected as environment variables at runtime; they’re masked in chat logs.',
  },
  vars: {
    zh: '检查并填写环境变量。已保存的值不显示，留空则保持原值。',
    en: 'Review and fill in environment variables. Saved values aren’t shown; leave a field empty to keep it.',
  },
  secretName: { zh: '密钥名', en: 'Secret name' },
  varName: { zh: '变量名', en: 'Variable name' },
  savedValue: { zh: '已保存，留空则保持原值', en: 'Saved. Leave empty to keep it' },
  value: { zh: '值（必填）', en: 'Value (required)' },
  valueOf: { zh: '{key} 的值', en: 'Value of {key}' },
  workspace: { zh: '工作区', en: 'Workspace' },
  workspaceTip: {
    zh: '建议存到工作区，供其中的项目共用',
    en: 'Suggested at the workspace level, shared by projects in this workspace',
  },
  show: { zh: '显示', en: 'Show' },
  hide: { zh: '隐藏', en: 'Hide' },
  removeOf: { zh: '移除 {key}', en: 'Remove {key}' },
  thisRow: { zh: '这一行', en: 'this row' },
  badName: {
    zh: '名称只能用字母、数字和下划线，且不能以数字开头',
    en: 'Names can only use letters, digits and underscores, and can’t start with a digit',
  },
  addSecret: { zh: '添加密钥', en: 'Add secret' },
  addVar: { zh: '添加变量', en: 'Add variable' },

  // What has come of it
  finished: { zh: '你已确认环境', en: 'You finished the environment review' },
  confirmed: { zh: '安装与启动：已确认', en: 'Setup instructions: confirmed' },
  edited: { zh: '安装与启动：已修改并确认', en: 'Setup instructions: confirmed and edited' },
  secretsAre: { zh: '密钥：', en: 'Secrets: ' },
  secretsSaved: { zh: ' 已保存，值不显示', en: ' saved, values hidden' },
  varCount: { zh: '环境变量：{n} 个', en: 'Environment variables: {n}' },
} satisfies Record<string, TextTemplate>;

export const REVIEW_STEP_TITLES: readonly TextPair[] = [
  { zh: '确认安装与启动', en: 'Confirm setup instructions' },
  { zh: '配置密钥', en: 'Configure secrets' },
  { zh: '配置环境变量', en: 'Configure environment variables' },
];
