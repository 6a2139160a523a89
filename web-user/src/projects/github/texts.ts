import type { TextPair } from '@qd/core/text.ts';

export const githubTexts = {
  // Without access
  reconnectGithub: { zh: '需要重新连接 GitHub', en: 'Reconnect GitHub' },
  connectGithub: { zh: '先连接 GitHub', en: 'Connect GitHub first' },
  revoked: {
    zh: 'GitHub 上的授权已被撤销或应用已卸载，重新连接后才能选择仓库',
    en: 'Access was revoked on GitHub or the app was uninstalled. Reconnect to pick repositories',
  },
  revokedFull: {
    zh: 'GitHub 上的授权已被撤销或应用已卸载，重新连接后才能选择仓库。',
    en: 'Access was revoked on GitHub or the app was uninstalled. Reconnect to pick repositories.',
  },
  connectSub: {
    zh: '连接后即可选择仓库、推送分支和创建 PR',
    en: 'Connect to pick repositories, push branches and open PRs',
  },
  connectSubFull: {
    zh: '连接后即可选择仓库、推送分支和创建 PR。连接在设置的 GitHub 里完成。',
    en: 'Connect to pick repositories, push branches and open PRs. You can connect under GitHub in Settings.',
  },
  noGithub: { zh: '没有 GitHub？改用本地项目', en: 'No GitHub? Use a local project' },
  goConnectGithub: { zh: '前往连接 GitHub', en: 'Connect GitHub' },

  // The choice of repositories
  reposRefreshed: { zh: '仓库列表已更新', en: 'Repository list refreshed' },
  reposSoon: { zh: '仓库列表暂未开放', en: 'Repository list is coming soon' },
  selectRepos: { zh: '选择仓库', en: 'Select repositories' },
  repoScope: { zh: '仓库范围', en: 'Repository scope' },
  allRepos: { zh: '全部仓库', en: 'All repositories' },
  searchRepos: { zh: '搜索仓库', en: 'Search repositories' },
  githubRepos: { zh: 'GitHub 仓库', en: 'GitHub repositories' },
  loadingRepos: { zh: '加载仓库', en: 'Loading repositories' },
  inProject: { zh: '已在项目中', en: 'Already in project' },
  private: { zh: '私有', en: 'Private' },
  noMatchRepos: { zh: '没有匹配的仓库', en: 'No matching repositories' },
  loading: { zh: '加载中…', en: 'Loading…' },
  moreLeft: { zh: '还有 {n} 个', en: '+{n} more' },
  reposFailed: { zh: '加载仓库失败：{error}', en: 'Couldn’t load repositories: {error}' },
  missingRepo: { zh: '缺少仓库？', en: 'Missing a repository?' },
  configureAccess: { zh: '配置访问权限', en: 'Configure access' },
} satisfies Record<string, TextPair>;
