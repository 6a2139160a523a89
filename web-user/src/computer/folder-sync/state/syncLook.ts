import { serviceNow } from '@qd/browser/serviceClock.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { SyncDirection, SyncFolder } from '@qd/core/platform/sync.ts';
import { formatPair, type TextPair, type TextTemplate } from '@qd/core/text.ts';
import { timeAgo } from '#app/sessions/index.ts';

/** How a folder's state is shown. */
export interface SyncLook {
  look: 'off' | 'up' | 'down' | 'ok';
  /** Files are on their way. */
  hot: boolean;
  /** It doesn't go on without the user. */
  need: boolean;
  text: TextPair;
}

const texts = {
  conflicts: {
    zh: '{n} 个文件有冲突',
    en: ({ n }) => (n === 1 ? '1 file in conflict' : `${n} files in conflict`),
  },
  pausedByConflicts: { zh: '{conflicts} · 已暂停同步', en: '{conflicts} · sync paused' },
  paused: {
    zh: '同步已暂停 · 改动保留在本机',
    en: 'Sync paused · changes stay on this computer',
  },
  push: { zh: '正在上传改动', en: 'Uploading changes' },
  pull: { zh: '正在下载更新', en: 'Downloading update' },
  failed: {
    zh: '同步失败 · 改动保留在本机',
    en: 'Sync failed · changes stay on this computer',
  },
  syncing: { zh: '正在同步', en: 'Syncing' },
  synced: { zh: '已同步', en: 'Synced' },
  syncedAgo: { zh: '已同步 · {ago}', en: 'Synced · {ago}' },
  lastSynced: { zh: '上次同步 · {ago}', en: 'Last synced · {ago}' },
  linked: { zh: '已关联这台电脑', en: 'Linked to this computer' },
} satisfies Record<string, TextTemplate>;

const errorReasons: Readonly<Record<string, TextPair>> = {
  need_subscription: { zh: '同步失败 · 需要订阅', en: 'Sync failed · subscription required' },
  folder_gone: {
    zh: '同步失败 · 云端的同步文件夹已删除',
    en: 'Sync failed · the cloud sync folder was deleted',
  },
  project_gone: {
    zh: '同步失败 · 云端项目已删除',
    en: 'Sync failed · the cloud project was deleted',
  },
  device_revoked: {
    zh: '同步失败 · 这台电脑已被移除',
    en: 'Sync failed · this computer was removed',
  },
  backlog: { zh: '同步积压 · 稍后自动重试', en: 'Sync backed up · retrying soon' },
  project_too_large: { zh: '同步失败 · 项目太大', en: 'Sync failed · project too large' },
};

const offReasons: Readonly<Record<string, TextPair>> = {
  tier_a_only: { zh: '切换运行位置时同步', en: 'Syncs when you switch where it runs' },
  mode_manual: { zh: '手动同步', en: 'Sync manually' },
  computer_not_running: {
    zh: '云主机未运行 · 开机后继续同步',
    en: 'Cloud server not running · sync resumes when it starts',
  },
  suspended: { zh: '正在切换运行位置', en: 'Switching where it runs' },
};

/** What stands first here matters most to the user. */
export function syncLook(
  folder: SyncFolder,
  direction: SyncDirection | undefined,
  nowMs = serviceNow(),
): SyncLook {
  const { status, live, openConflicts = 0 } = folder;
  if (openConflicts > 0) {
    const conflicts = formatPair(texts.conflicts, { n: openConflicts });
    return isPausedByConflicts(folder)
      ? needing(formatPair(texts.pausedByConflicts, { conflicts }))
      : needing(conflicts);
  }
  if (status === 'paused') return { look: 'off', hot: false, need: false, text: texts.paused };
  if (direction) {
    const look = direction === 'push' ? 'up' : 'down';
    return { look, hot: true, need: false, text: texts[direction] };
  }
  if (status === 'error' || live?.state === 'error') {
    return needing(lookUp(errorReasons, live?.reason ?? undefined) ?? texts.failed);
  }
  if (live?.state === 'syncing' || live?.state === 'connecting') {
    return { look: 'up', hot: true, need: false, text: texts.syncing };
  }

  const ago = timeAgo(live?.lastSyncedAt ?? folder.lastSyncedAt ?? undefined, nowMs);
  if (live?.state === 'synced')
    return fine(ago.en ? formatPair(texts.syncedAgo, { ago }) : texts.synced);
  const reason = live?.state === 'offline' && lookUp(offReasons, live.reason ?? undefined);
  return fine(reason || (ago.en ? formatPair(texts.lastSynced, { ago }) : texts.linked));
}

export function isPausedByConflicts({ status, pauseReason }: SyncFolder): boolean {
  return status === 'paused' && pauseReason === 'conflict';
}

const needing = (text: TextPair): SyncLook => ({ look: 'off', hot: false, need: true, text });
const fine = (text: TextPair): SyncLook => ({ look: 'ok', hot: false, need: false, text });
