import type { TextPair } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

export const projectSettingsTexts = withBrand({
  info: { zh: '项目信息', en: 'Project info' },
  projectName: { zh: '项目名称', en: 'Project name' },
  me: { zh: '我', en: 'Me' },
  myWorkspace: { zh: '我的工作空间', en: 'My workspace' },
  desc: { zh: '描述', en: 'Description' },
  descSub: { zh: '显示在项目页标题下方。', en: 'Shown under the project name.' },
  descLabel: { zh: '项目描述', en: 'Project description' },
  descPh: { zh: '一句话说明这个项目', en: 'One line about this project' },
  base: { zh: '基础分支', en: 'Base branch' },
  baseSub: {
    zh: '任务从这个分支创建工作分支，推送和 PR 也以它为目标。留空使用仓库默认分支。',
    en: 'Tasks branch off this, and pushes and PRs target it. Leave empty for the default branch.',
  },
  basePh: { zh: '默认分支（{branch}）', en: 'Default branch ({branch})' },
  ship: { zh: '提交方式', en: 'Ship behavior' },
  shipSub: {
    zh: '在任务里让 Agent 提交改动时的默认做法。',
    en: 'What Agent does by default when you ask it to ship changes.',
  },
  shipPr: { zh: '创建 PR', en: 'Open a PR' },
  shipPrSub: {
    zh: '让 Agent 提交改动、推送工作分支，并向 origin/{branch} 创建 PR。',
    en: 'Agent commits, pushes the work branch and opens a PR against origin/{branch}.',
  },
  shipPush: { zh: '推送分支', en: 'Push branch' },
  shipPushSub: {
    zh: '让 Agent 提交改动并推送当前工作分支，不创建 PR。',
    en: 'Agent commits and pushes the current work branch without opening a PR.',
  },
  shipCustom: { zh: '自定义', en: 'Custom' },
  shipCustomSub: {
    zh: '让 Agent 按你写的提示词提交改动。',
    en: 'Agent ships changes using your own prompt.',
  },
  promptLabel: { zh: '自定义提交提示词', en: 'Custom ship prompt' },
  promptPh: {
    zh: '例如：先跑 pnpm test，通过后合并到 release 分支并打 tag',
    en: 'e.g. run pnpm test, then merge into release and tag it',
  },
  author: { zh: '提交作者', en: 'Commit author' },
  authorSub: {
    zh: '这个项目里任务提交改动时使用的身份，当前以 {who} 提交。',
    en: 'Identity used for commits made in this project’s tasks. Currently {who}.',
  },
  authorAgent: { zh: '{brand} Agent', en: '{brand} Agent' },
  authorAgentWho: { zh: '{brand} Agent（{email}）', en: '{brand} Agent ({email})' },
  authorAgentSub: { zh: '以 {email} 提交', en: 'Commits as {email}' },
  authorMe: { zh: '我的 GitHub 账号', en: 'My GitHub account' },
  authorMeSub: {
    zh: '以你的 GitHub 账号提交，需要已连接 GitHub',
    en: 'Commits as your GitHub account; needs GitHub connected',
  },
  discard: { zh: '放弃', en: 'Discard' },
  deleteProjectEllipsis: { zh: '删除项目…', en: 'Delete project…' },
  deleteSub: {
    zh: '删除云端环境、文件和依赖缓存，无法恢复；项目下的对话转为归档。',
    en: 'Deletes the cloud environment, files and cache for good; its chats are archived.',
  },
} satisfies Record<string, TextPair>);
