import type { ConnectorCatalogEntry } from '@qd/contracts/connector.ts';

interface TextPair {
  zh: string;
  en: string;
}

export interface Connector extends ConnectorCatalogEntry {
  /** What a consent grants, in the provider’s own words. */
  scopes: string[];
  tools: Tool[];
}

export interface Tool {
  id: string;
  label: TextPair;
  description: TextPair;
  /** The scope that it needs. */
  scope?: string;
  /** Why the scope may be missing. */
  missing?: TextPair;
  isOffAtFirst?: boolean;
  /** Comes with every connection. */
  isFixed?: boolean;
}

const GMAIL_READ = 'https://www.googleapis.com/auth/gmail.readonly';
export const GMAIL_SEND = 'https://www.googleapis.com/auth/gmail.send';

const SENDING_ONLY = { zh: 'Google 只授予了发送权限', en: 'Google granted sending only' };

/** Tools of every kind: granted or not, fixed or not, and an account without any. */
export const CONNECTORS: readonly Connector[] = [
  {
    provider: 'github',
    name: 'GitHub',
    group: 'code',
    summary: {
      zh: '访问仓库、推送分支和创建 PR',
      en: 'Repo access, pushing branches and opening PRs',
    },
    info: {
      zh: '授权后可以把仓库导入为项目，在云主机上拉取代码、推送分支和创建 PR；任务还能读取 Issue 和 PR、搜索代码。可访问的仓库和组织在 GitHub 上选择。只用于云端任务，不影响本机配置。',
      en: 'Once authorized: import repos as projects, pull code on the cloud server, push branches and open PRs; tasks can also read issues and PRs and search code. Choose which repos and orgs on GitHub. Used only by cloud tasks; local config is untouched.',
    },
    logo_key: 'github',
    scopes: ['repo', 'workflow'],
    tools: [
      {
        id: 'repos',
        label: { zh: '读取仓库', en: 'Read repositories' },
        description: { zh: '克隆、浏览文件、搜索代码', en: 'Clone, browse files and search code' },
        isFixed: true,
      },
      {
        id: 'push',
        label: { zh: '推送分支', en: 'Push branches' },
        description: { zh: '不会推送到受保护的分支', en: 'Never to protected branches' },
      },
      {
        id: 'pull_requests',
        label: { zh: 'Pull request', en: 'Pull requests' },
        description: { zh: '创建、更新和评论', en: 'Open, update and comment' },
      },
      {
        id: 'issues',
        label: { zh: 'Issue', en: 'Issues' },
        description: { zh: '读取和评论', en: 'Read and comment' },
      },
      {
        id: 'workflows',
        label: { zh: '启动工作流', en: 'Start workflows' },
        description: { zh: '手动运行 Actions', en: 'Run Actions by hand' },
        scope: 'workflow',
        isOffAtFirst: true,
      },
      {
        id: 'members',
        label: { zh: '组织成员', en: 'Organization members' },
        description: { zh: '查找可以评审的人', en: 'Find people who can review' },
        scope: 'read:org',
      },
    ],
  },
  {
    provider: 'gmail',
    name: 'Gmail',
    group: 'mail',
    summary: {
      zh: '读取和发送邮件',
      en: 'Read and send email',
    },
    info: {
      zh: 'Agent 每次发送前都会在对话里问你。每个 Tolvenar 账号可以连接一个 Google 账号，更改权限需要在 Google 上重新授权。只用于云端任务。',
      en: 'Your agent always asks in the chat before sending. Connect one Google account per Tolvenar account; changing access means authorizing again on Google. Used only by cloud tasks.',
    },
    logo_key: 'gmail',
    scopes: [GMAIL_READ, GMAIL_SEND],
    tools: [
      {
        id: 'search',
        label: { zh: '搜索邮件', en: 'Search email' },
        description: { zh: '按发件人、主题和内容', en: 'By sender, subject and text' },
        scope: GMAIL_READ,
        missing: SENDING_ONLY,
      },
      {
        id: 'read',
        label: { zh: '读取邮件', en: 'Read email' },
        description: { zh: '包括附件', en: 'With its attachments' },
        scope: GMAIL_READ,
        missing: SENDING_ONLY,
      },
      {
        id: 'send',
        label: { zh: '发送邮件', en: 'Send email' },
        description: { zh: '每次发送前都会问你', en: 'Asks you each time' },
        scope: GMAIL_SEND,
      },
    ],
  },
  app('Notion', { zh: '读取和编辑页面', en: 'Read and edit pages' }, [
    tool(
      'read',
      { zh: '读取页面', en: 'Read pages' },
      { zh: '你共享的页面', en: 'Those that you share' },
    ),
    tool('edit', { zh: '编辑页面', en: 'Edit pages' }, { zh: '包括评论', en: 'Comments, too' }),
  ]),
  app('Linear', { zh: '读取和更新任务', en: 'Read and update issues' }, [
    tool('read', { zh: '读取任务', en: 'Read issues' }, { zh: '所有团队', en: 'Of all teams' }),
    tool(
      'update',
      { zh: '更新任务', en: 'Update issues' },
      { zh: '状态、负责人和评论', en: 'State, assignee and comments' },
    ),
  ]),
  app('Figma', { zh: '读取设计稿和评论', en: 'Read designs and comments' }, [
    tool(
      'read',
      { zh: '读取设计稿', en: 'Read designs' },
      { zh: '你能打开的文件', en: 'Files that you can open' },
    ),
  ]),
  app('Sentry', { zh: '查找错误及其调用栈', en: 'Look up errors and their stack traces' }, [
    tool(
      'read',
      { zh: '查找错误', en: 'Look up errors' },
      { zh: '所有项目', en: 'In all projects' },
    ),
  ]),
  app('Stripe', { zh: '查找付款和客户', en: 'Look up payments and customers' }, []),
  app('Slack', { zh: '读取频道和发送消息', en: 'Read channels and post messages' }, [
    tool('read', { zh: '读取频道', en: 'Read channels' }, { zh: '公开的频道', en: 'Public ones' }),
    tool('post', { zh: '发送消息', en: 'Post messages' }, { zh: '以你的名义', en: 'In your name' }),
  ]),
];

export function connectorOf(provider: string): Connector | undefined {
  return CONNECTORS.find((connector) => connector.provider === provider);
}

function app(name: string, summary: TextPair, tools: Tool[]): Connector {
  return { provider: name.toLowerCase(), name, group: 'app', summary, scopes: [], tools };
}

function tool(id: string, label: TextPair, description: TextPair): Tool {
  return { id, label, description };
}
