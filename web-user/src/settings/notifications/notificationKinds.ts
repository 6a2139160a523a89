import { NOTIFICATION_KINDS, type Notification } from '@qd/contracts/notification.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { formatMessage, type Language, type TextPair } from '@qd/core/text.ts';
import type { Preferences } from '#app/preferences/index.ts';
import type { IconName } from '#kit/ui/index.ts';

/** Each has a switch of its own in the preferences. */
export type NotificationCategory = keyof Pick<Preferences, 'done' | 'attention' | 'error'>;

interface KindFace {
  icon: IconName;
  /** Without one, the inbox alone tells of it. */
  category?: NotificationCategory;
  title?: TextPair;
}

const KINDS = {
  session_completed: {
    icon: 'okcircle',
    category: 'done',
    title: { zh: '任务完成', en: 'Task completed' },
  },
  schedule_completed: {
    icon: 'sched',
    category: 'done',
    title: { zh: '定时任务完成', en: 'Scheduled task completed' },
  },
  approval: {
    icon: 'hand',
    category: 'attention',
    title: { zh: '等待批准', en: 'Approval needed' },
  },
  question: {
    icon: 'hand',
    category: 'attention',
    title: { zh: '需要补充信息', en: 'Input needed' },
  },
  takeover_required: {
    icon: 'hand',
    category: 'attention',
    title: { zh: '需要手动处理', en: 'Action needed' },
  },
  sync_conflict: {
    icon: 'cloud',
    category: 'attention',
    title: { zh: '同步冲突', en: 'Sync conflict' },
  },
  session_failed: {
    icon: 'warnline',
    category: 'error',
    title: { zh: '任务失败', en: 'Task failed' },
  },
  session_interrupted: {
    icon: 'stopc',
    category: 'error',
    title: { zh: '任务中断', en: 'Task interrupted' },
  },
  schedule_failed: {
    icon: 'sched',
    category: 'error',
    title: { zh: '定时任务失败', en: 'Scheduled task failed' },
  },
  schedule_paused: {
    icon: 'sched',
    category: 'error',
    title: { zh: '定时任务已暂停', en: 'Schedule paused' },
  },
  repair_result: { icon: 'home-gear' },
  env_missing: { icon: 'key' },
  handoff_failed: { icon: 'mouse' },
  desktop_traffic: { icon: 'computer' },
  environment_ready: { icon: 'computer' },
  expiring: { icon: 'wallet' },
  retention_expiring: { icon: 'wallet' },
  subscription: { icon: 'wallet' },
  usage_threshold: { icon: 'chart' },
  alert: { icon: 'warn' },
} satisfies Record<(typeof NOTIFICATION_KINDS)[number], KindFace>;

const OTHER: KindFace = { icon: 'bell' };
const OTHER_TITLE: TextPair = { zh: '通知', en: 'Notifications' };

type OfKind = Pick<Notification, 'kind'>;

const faceOf = ({ kind }: OfKind): KindFace => lookUp<KindFace>(KINDS, kind) ?? OTHER;

export const notificationIcon = (notification: OfKind): IconName => faceOf(notification).icon;

export const notificationCategory = (notification: OfKind): NotificationCategory | undefined =>
  faceOf(notification).category;

export function isCategoryEnabled(notification: OfKind, preferences: Preferences): boolean {
  const category = notificationCategory(notification);
  return category !== undefined && preferences[category];
}

export function notificationTitle(
  { title, kind }: Pick<Notification, 'title' | 'kind'>,
  language: Language,
): string {
  return title?.trim() || formatMessage(faceOf({ kind }).title ?? OTHER_TITLE, language);
}
