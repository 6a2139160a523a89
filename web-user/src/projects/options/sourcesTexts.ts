import type { TextPair } from '@qd/core/text.ts';

export const projectSourcesTexts = {
  // Pulling
  pullDirty: {
    zh: '工作区有未提交的改动，不能拉取。先提交或丢弃改动再试',
    en: 'There are uncommitted changes, so it can’t pull. Commit or discard them first',
  },
  pullDiverged: {
    zh: '本地与远端已分叉，无法快进。需要手动合并，不会自动合并',
    en: 'Local and remote have diverged and can’t fast-forward. Merge them manually; nothing is merged automatically',
  },
  pullNotReady: {
    zh: '云主机环境还没就绪，稍后再试',
    en: 'The cloud server isn’t ready yet. Try again later',
  },
  pulled: { zh: '已拉取最新 {repo}', en: 'Pulled the latest {repo}' },
  pullOf: { zh: '拉取最新 {repo}', en: 'Pull latest for {repo}' },
  pullTip: { zh: '从 GitHub 拉取最新', en: 'Pull latest from GitHub' },

  // The GitHub connection
  ghLoading: { zh: '正在读取 GitHub 连接状态，请稍候', en: 'Checking the GitHub connection…' },
  ghFailed: {
    zh: '读取 GitHub 连接状态失败：{error}',
    en: 'Couldn’t check the GitHub connection: {error}',
  },
  ghConnect: {
    zh: '先在设置\u00a0· 连接器中连接 GitHub',
    en: 'Connect GitHub in Settings › Connectors first',
  },

  // Lists
  repos: { zh: '仓库', en: 'Repositories' },
  reposSub: {
    zh: '任务在云主机上这些仓库的副本里运行；第一个是主仓库，不能移除，其余是一起克隆的仓库。',
    en: 'Tasks run on copies of these repositories on your cloud server. The first is the main one and can’t be removed; the rest are cloned alongside.',
  },
  reposList: { zh: '仓库列表', en: 'Repositories' },
  folders: { zh: '来源文件夹', en: 'Source folders' },
  foldersSub: {
    zh: '本地导入，没有关联远程仓库；任务在这些文件夹里读写，改动以补丁交付。',
    en: 'Imported locally with no remote. Tasks work in these folders and changes are delivered as patches.',
  },
  extra: { zh: '额外克隆的仓库', en: 'Additional repositories' },
  extraSub: {
    zh: '一起克隆到这个项目的云端环境里，例如共用的组件库或文档仓库。',
    en: 'Cloned into this project’s environment too, e.g. a shared library or docs repo.',
  },
  noRepo: { zh: '未关联仓库', en: 'No repository linked' },
  noSource: { zh: '未关联仓库或文件夹。', en: 'No repository or folder linked.' },
  main: { zh: '主仓库', en: 'Main' },
  removeOf: { zh: '移除 {name}', en: 'Remove {name}' },

  // Adding
  addRepo: { zh: '添加仓库', en: 'Add repository' },
  addN: { zh: '添加 {n} 个仓库', en: 'Add {n} repositories' },
  added: { zh: '已添加 {repo}', en: 'Added {repo}' },
  addFailed: { zh: '添加失败：{error}', en: 'Couldn’t add: {error}' },
  addFolder: { zh: '添加文件夹', en: 'Add folder' },
  folderAdded: { zh: '已添加 {name}', en: 'Added {name}' },

  // Why a folder can’t be added
  folderTaken: { zh: '这个文件夹已经在项目里了', en: 'Already in this project' },
  folderOutdated: {
    zh: '这台电脑上的客户端版本太旧，更新后才能添加文件夹',
    en: 'The app on this computer is out of date. Update it to add folders.',
  },
  folderRootUnknown: {
    zh: '这台电脑上找不到这个项目的文件夹，先在这台电脑上打开项目、重新选一次项目文件夹再添加',
    en: 'This computer can’t find the project’s folder. Open the project on this computer and choose its folder again, then add more.',
  },
  folderNotAllowed: {
    zh: '不能添加这个文件夹：不能是主目录、敏感位置，也不能和项目文件夹或已添加的文件夹重叠',
    en: 'Can’t add this folder. It can’t be your home folder or a sensitive location, or overlap the project folder or another added folder.',
  },
  folderFailed: { zh: '无法添加文件夹：{error}', en: 'Couldn’t add the folder: {error}' },
} satisfies Record<string, TextPair>;
