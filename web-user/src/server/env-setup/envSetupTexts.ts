/*
 * Holds the wording of the setup page in Chinese and English. chatTexts has what is said as a
 * conversation and passes through withBrand, as billed contains {brand}; resultTexts has what is
 * said once the setup has run. Names in braces are gaps to fill when a text is shown, so both
 * languages of an entry need the same ones. Many entries are pieces of a sentence and bring their
 * own spaces: English stepUpload has no space before {skipped} because skipped begins with one,
 * which gives “Uploaded 12 project files (skipped .env)”. Trimming such an entry would glue words
 * together.
 */
import type { TextPair, TextTemplate } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

/**
 * The name is shown by itself as chatTexts.skill, while beginRepo and beginUpload spell it out
 * again within their sentences, so a new name must be changed there too. Other entries also depend
 * on something outside themselves. askSafely promises 3 steps, as many as the review card keeps
 * skip marks for. The dollar sign in aboutCost is plain text before the gap {cost}, so a cost of
 * 0.12 reads “about $0.12”; in backticks, the same characters would become an expression.
 */
const SKILL: TextPair = { zh: '云端环境向导', en: 'Cloud Environment Onboarding' };

/** What the page says as in a chat. */
export const chatTexts = withBrand({
  title: { zh: '配置 · {name}', en: 'Set up · {name}' },
  cloudServer: { zh: '云主机', en: 'Cloud server' },
  cloudServerTip: { zh: '运行环境：云主机', en: 'Environment: Cloud server' },
  files: { zh: '文件', en: 'Files' },
  loading: { zh: '正在加载项目…', en: 'Loading project…' },
  loadFailed: { zh: '加载项目失败：{error}', en: 'Couldn’t load the project: {error}' },

  heading: { zh: '配置云端环境', en: 'Cloud environment setup' },
  intro: {
    zh: 'AI 会读取仓库、安装依赖并验证开发流程，需要时停下来问你。',
    en: 'AI reads the repo, installs dependencies and verifies the dev workflow, pausing to ask you when needed.',
  },
  billed: {
    zh: '用量从 {brand} 余额扣费。',
    en: ' Usage is billed to your {brand} balance.',
  },
  skill: SKILL,
  useSkill: { zh: '用', en: 'Use ' },
  useSkillFor: { zh: '配置这个环境', en: ' to set up this cloud environment' },
  beginRepo: {
    zh: '我会用「云端环境向导」检查仓库、安装依赖并验证开发流程。',
    en: 'I’ll use the Cloud Environment Onboarding skill to check the repository, install dependencies and verify the dev workflow.',
  },
  beginUpload: {
    zh: '我会用「云端环境向导」读取上传的项目、安装依赖并验证开发流程。',
    en: 'I’ll use the Cloud Environment Onboarding skill to read the uploaded project, install dependencies and verify the dev workflow.',
  },

  working: { zh: '正在处理', en: 'Working' },
  workingFor: { zh: '正在处理 {sec} 秒', en: 'Working for {sec}s' },
  done: { zh: '已处理', en: 'Done' },
  workedFor: { zh: '已处理 {sec} 秒', en: 'Worked for {sec}s' },
  steps: { zh: '配置步骤', en: 'Setup steps' },
  stepDraft: { zh: '读取环境草稿', en: 'Read the environment draft' },
  stepUpload: { zh: '上传项目文件 · {n} 个{skipped}', en: 'Uploaded {n} project files{skipped}' },
  skipped: { zh: '（已跳过 {list}）', en: ' (skipped {list})' },
  listComma: { zh: '、', en: ', ' },
  sensitiveFiles: { zh: '敏感文件', en: 'sensitive files' },
  stepRun: { zh: '运行安装脚本', en: 'Run the setup script' },
  stepPassed: { zh: '运行安装脚本 · 已通过', en: 'Run the setup script · Passed' },
  stepFailed: { zh: '运行安装脚本 · 未通过', en: 'Run the setup script · Failed' },
  stepSave: { zh: '保存安装脚本和启动命令', en: 'Save the setup script and start command' },

  needs: { zh: '配置还需要 {list}。', en: 'Setup needs {list} to work. ' },
  and: { zh: '和 ', en: ' and ' },
  nSecrets: {
    zh: '{n} 个密钥',
    en: '{n} secrets',
  },
  nVars: {
    zh: '{n} 个环境变量',
    en: '{n} environment variables',
  },
  generated: {
    zh: '已根据仓库生成安装脚本。',
    en: 'Generated a setup script from the repository. ',
  },
  askSafely: {
    zh: '为了安全，不要把密钥贴进对话。点下方的「需要你处理」，分 3 步确认安装脚本、密钥和环境变量。密钥只保存在环境里，运行时以环境变量注入。',
    en: 'For your security, don’t paste secrets into the chat. Click “Needs your input” below to confirm the setup script, secrets and environment variables in 3 steps. Secrets stay in the environment and are injected as environment variables at runtime.',
  },
  askNothing: {
    zh: '已根据仓库生成安装脚本，不需要密钥或环境变量。点下方的「编辑环境」，确认脚本后开始配置。',
    en: 'Generated a setup script from the repository; no secrets or environment variables are needed. Click “Edit environment” below to confirm the script and start setup.',
  },
  failed: {
    zh: '安装脚本没有通过，不影响开始任务。可以重试，或在「编辑环境」里修改脚本后再试。',
    en: 'The setup script didn’t pass. You can still start tasks. Retry, or change the script in “Edit environment” and try again.',
  },
} satisfies Record<string, TextTemplate>);

/** What has come of the setup, and what stands below the chat. */
export const resultTexts = {
  readyBefore: {
    zh: '环境已配置好。依赖缓存在环境里，每次唤醒后',
    en: 'The environment is set up. Dependencies are cached in the environment, so after each wake-up',
  },
  readyStart: { zh: '只运行启动命令 ', en: ' only the start command ' },
  readyAfterStart: { zh: '，不用重新安装。', en: ' runs and nothing needs reinstalling.' },
  readyAfter: { zh: '，不用重新安装。', en: ' nothing needs reinstalling.' },

  ready: { zh: '{name} 已就绪', en: '{name} is ready' },
  readySub: {
    zh: '发布到云主机后即可开始任务',
    en: 'Publish it to your cloud server to start tasks',
  },
  published: { zh: '{name} 已发布', en: '{name} is published' },
  publishedSub: {
    zh: '已发布到云主机，可以开始任务',
    en: 'Published to your cloud server — ready for tasks',
  },
  repository: { zh: '仓库', en: 'Repository' },
  source: { zh: '来源', en: 'Source' },
  localImport: { zh: '本地导入', en: 'Local import' },
  runtime: { zh: '运行时', en: 'Runtime' },
  setup: { zh: '安装脚本', en: 'Setup script' },
  empty: { zh: '（空）', en: '(empty)' },
  nLines: { zh: '{n} 行', en: '{n} lines' },
  start: { zh: '启动命令', en: 'Start command' },
  notSet: { zh: '未设置', en: 'Not set' },
  secrets: { zh: '密钥', en: 'Secrets' },
  missing: { zh: '（未填写）', en: ' (missing)' },
  vars: { zh: '环境变量', en: 'Environment variables' },
  nVars: { zh: '{n} 个', en: '{n}' },
  configuredBy: { zh: '由 ', en: 'Configured by ' },
  configuredTokens: { zh: ' 配置 · {tokens} tokens', en: ' · {tokens} tokens' },
  usedTokens: { zh: '本次配置用了 {tokens} tokens', en: 'This setup used {tokens} tokens' },
  aboutCost: { zh: ' · 约 ${cost}', en: ' · about ${cost}' },
  fromBalance: { zh: '，从余额扣费', en: ', billed to your balance' },
  startTask: { zh: '开始任务', en: 'Start a task' },
  publish: { zh: '发布到云主机', en: 'Publish to cloud server' },
  editEnvironment: { zh: '编辑环境', en: 'Edit environment' },
} satisfies Record<string, TextPair>;
