import type { TextPair } from '@qd/core/text.ts';

const noFolder: TextPair = {
  zh: '这个项目在这台电脑上还没有授权的文件夹，暂时不能切换',
  en: 'This project has no authorized folder on this computer yet, so you can’t switch',
};
const tooLarge: TextPair = {
  zh: '项目太大，不能移到云主机',
  en: 'This project is too large to move to the cloud server',
};
const notReady: TextPair = {
  zh: '本机运行服务没有就绪，请稍后重试',
  en: 'The local service isn’t ready. Try again shortly',
};

const uploadFirst: TextPair = {
  zh: '上传到云端后才能移到云主机',
  en: 'Upload to the cloud before moving to the cloud server',
};

export const handoffTexts = {
  nextHere: { zh: '下一轮在这台电脑上运行', en: 'The next turn runs on this computer' },
  nextCloud: { zh: '下一轮在云主机上运行', en: 'The next turn runs on your cloud server' },
  uploadFirst,
  syncing: { zh: '正在同步文件', en: 'Syncing files' },
  syncingCount: { zh: '正在同步文件 · {done} / {total}', en: 'Syncing files · {done} / {total}' },
  otherMachine: {
    zh: '这个任务的工具在另一台电脑上执行，不能转到这台电脑上继续。要在这台电脑上做，请新建任务',
    en: 'This task’s tools run on another computer, so it can’t continue on this computer. To work here, start a new task',
  },
  failed: { zh: '切换失败，请稍后重试', en: 'Couldn’t switch. Try again shortly' },
  failedWhy: { zh: '切换失败：{reason}', en: 'Couldn’t switch: {reason}' },

  // Before a chat comes to this computer
  permissionTitle: {
    zh: '在这台电脑上如何批准操作？',
    en: 'How should actions be approved on this computer?',
  },
  permission: { zh: '本机权限', en: 'Local permissions' },
  goOnHere: { zh: '在本机继续', en: 'Continue on this computer' },
} satisfies Record<string, TextPair>;

/** Why a chat stayed where it is, by the code of the failure. */
export const handoffCodeTexts: Readonly<Record<string, TextPair>> = {
  SYNC_FOLDER_MISSING: noFolder,
  NO_SYNC_FOLDER: noFolder,
  FOLDER_NOT_AUTHORIZED: noFolder,
  OPEN_CONFLICTS: {
    zh: '这个项目有未解决的同步冲突，处理后才能移到云主机',
    en: 'This project has unresolved sync conflicts. Resolve them to move to the cloud server',
  },
  FILES_NOT_SYNCED: {
    zh: '文件同步未完成，请稍后重试',
    en: 'Files haven’t finished syncing. Try again shortly',
  },
  PROJECT_LOCAL_ONLY: uploadFirst,
  PROJECT_TOO_LARGE: tooLarge,
  PACKAGE_TOO_LARGE: tooLarge,
  SYNC_FAILED: { zh: '文件同步失败，请稍后重试', en: 'Files failed to sync. Try again shortly' },
  NO_LOCAL_RUN: notReady,
  HELPER_UNAVAILABLE: notReady,
  HELPER_NOT_READY: notReady,
};
