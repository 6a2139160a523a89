/*
 * Holds the wording of the settings for secrets and variables, each entry in Chinese and English.
 * Placeholders in braces, such as `{name}`, go by the name of the value, so a renamed one has to
 * change in both languages and where the text is used. Where an English noun must agree with a
 * number, the entry is a function of the values, while the Chinese string keeps `{n}`.
 */
import type { TextTemplate, TextValues } from '@qd/core/text.ts';
import { pluralWord } from '#kit/text/brand.ts';

/**
 * Takes the two forms of a noun first and the values later, so that its result can stand as an
 * English template itself. A missing `n` counts as 0. With `n` 3 it gives "3 " and the form that
 * `pluralWord` picks.
 */
const count =
  (one: string, several: string) =>
  ({ n = 0 }: TextValues) =>
    `${n} ${pluralWord(n, one, several)}`;
/**
 * Has to stand above the texts, which read it while they are being built.
 */
const items = count('item', 'items');
const projects = count('project', 'projects');

/**
 * `satisfies` checks each entry against `TextTemplate` and still keeps the exact keys, so a
 * misspelt key fails to compile.
 */
export const secretsTexts = {
  exists: {
    zh: '{name} 已存在，请直接编辑它',
    en: '{name} already exists. Edit it instead.',
  },
  title: { zh: '密钥与环境变量', en: 'Secrets & variables' },
  desc: {
    zh: '按项目管理，同名时以项目的值为准。「所有项目」对工作区的每个项目生效。密钥加密保存，AI 看不到。',
    en: 'Managed per project; a project’s value wins. “All projects” applies to every project in the workspace. Secrets are encrypted and never shown to the AI.',
  },
  projects: { zh: '项目', en: 'Projects' },
  projectCount: { zh: '{n} 个', en: '{n}' },
  noProjects: { zh: '还没有项目', en: 'No projects yet' },
  allProjects: { zh: '所有项目', en: 'All projects' },
  allProjectsHint: {
    zh: '工作区级，项目没有自己的值时使用',
    en: 'Workspace level, used when a project has no value of its own',
  },
  workspace: { zh: '工作区', en: 'Workspace' },
  everyProject: { zh: '对每个项目生效', en: 'Applies to every project' },
  overrides: { zh: '覆盖工作区', en: 'Overrides workspace' },
  overridden: {
    zh: '{n} 个项目覆盖',
    // Passes all values on, so `n` 2 gives "Overridden in 2 " and the fitting form of the noun.
    en: (values) => `Overridden in ${projects(values)}`,
  },

  // Counts
  notSet: { zh: '未设置', en: 'Not set' },
  variables: { zh: '{n} 个变量', en: count('variable', 'variables') },
  secrets: { zh: '{n} 个密钥', en: count('secret', 'secrets') },
  items: { zh: '{n} 项', en: items },
  added: { zh: '已添加 {n} 项', en: (values) => `Added ${items(values)}` },

  // One group
  projectSettings: { zh: '项目设置', en: 'Project settings' },
  bulkAdd: { zh: '批量添加', en: 'Bulk add' },
  bulkAddTo: { zh: '批量添加到 {name}', en: 'Bulk add to {name}' },
  addValue: { zh: '添加密钥或变量', en: 'Add secret or variable' },
  addTo: { zh: '添加到 {name}', en: 'Add to {name}' },
  none: { zh: '还没有密钥或变量', en: 'No secrets or variables yet' },
  editOf: { zh: '编辑 {name}', en: 'Edit {name}' },
  deleteOf: { zh: '删除 {name}', en: 'Delete {name}' },
  deleted: { zh: '已删除 {name}', en: 'Deleted {name}' },
  deleteFailed: { zh: '删除 {name} 失败：{reason}', en: 'Couldn’t delete {name}: {reason}' },
  saved: { zh: '已保存 {name}', en: 'Saved {name}' },

  // Dialogs
  entryDesc: {
    zh: '密钥加密保存，AI 看不到',
    en: 'Secrets are encrypted and hidden from the AI',
  },
  value: { zh: '值', en: 'Value' },
  newValue: { zh: '输入新值以替换', en: 'Enter a new value to replace it' },
  bulkDesc: {
    zh: '每行一个 KEY=value，可直接粘贴 .env 文件的内容。同名的会被替换',
    en: 'One KEY=value per line; paste a .env file. Same names are replaced',
  },
  bulkNote: {
    zh: '名称含 KEY、TOKEN、SECRET 或 PASSWORD 的会保存为密钥',
    en: 'Names with KEY, TOKEN, SECRET or PASSWORD are saved as secrets',
  },
  lineIssue: {
    zh: '第 {line} 行：{reason}（这一行不会保存）',
    en: 'Line {line}: {reason} (this line won’t be saved)',
  },
  valueNote: { zh: '{names}：{note}', en: '{names}: {note}' },
  saveFailed: { zh: '保存 {name} 失败：{reason}', en: 'Couldn’t save {name}: {reason}' },

  // What is wrong with a pasted line
  noEquals: { zh: '缺少 =，请写成 KEY=VALUE', en: 'Missing =. Use KEY=VALUE' },
  badName: {
    zh: '名称只能用字母、数字和下划线，且不能以数字开头',
    en: 'Names can use only letters, numbers and underscores, and can’t start with a number',
  },
  noValue: { zh: '{name} 没有值', en: '{name} has no value' },
  cutKey: { zh: '密钥不完整', en: 'Incomplete key' },
  duplicate: { zh: '{name} 与第 {line} 行重复', en: '{name} duplicates line {line}' },

  localFolder: { zh: '本地文件夹', en: 'Local folder' },
} satisfies Record<string, TextTemplate>;
