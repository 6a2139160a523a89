import type { TextPair } from '@qd/core/text.ts';

/** A state in words, and how it is coloured. */
export interface StateLabel extends TextPair {
  tone: 'info' | 'success' | 'neutral' | 'warning' | 'danger';
}

export const cloudServerTexts = {
  /** Inside a sentence. */
  cloudServer: { zh: '云主机', en: 'cloud server' },
  title: { zh: '云主机', en: 'Cloud server' },
} satisfies Record<string, TextPair>;

/** By the state of the cloud server. */
export const ENVIRONMENT_STATE_LABELS: Readonly<Record<string, StateLabel>> = {
  provisioning: { zh: '启动中', en: 'Starting', tone: 'info' },
  running: { zh: '运行中', en: 'Running', tone: 'success' },
  retained: { zh: '已挂起（停机保留）', en: 'Suspended (stopped, data kept)', tone: 'neutral' },
  replacing: { zh: '启动中（故障替换）', en: 'Starting (replacing after a failure)', tone: 'info' },
  deleted: { zh: '已删除', en: 'Deleted', tone: 'neutral' },
  failed: { zh: '开通失败', en: 'Setup failed', tone: 'danger' },
};

/** By what the service is doing with the cloud server. */
export const PENDING_OPERATION_LABELS: Readonly<Record<string, StateLabel>> = {
  provision: { zh: '开通中', en: 'Setting up', tone: 'info' },
  suspend: { zh: '暂停中', en: 'Pausing', tone: 'info' },
  resume: { zh: '恢复中', en: 'Resuming', tone: 'info' },
  replace: { zh: '更换中', en: 'Replacing', tone: 'info' },
  destroy: { zh: '删除中', en: 'Deleting', tone: 'info' },
};

/** By the status of the subscription. */
export const SUBSCRIPTION_STATUS_LABELS: Readonly<Record<string, StateLabel>> = {
  active: { zh: '有效', en: 'Active', tone: 'success' },
  past_due: {
    zh: '续费扣款失败（宽限期内可用）',
    en: 'Renewal payment failed (usable during grace period)',
    tone: 'warning',
  },
  expired: { zh: '已到期（停机中）', en: 'Expired (stopped)', tone: 'warning' },
  retained: { zh: '停机保留中', en: 'Stopped, data kept', tone: 'warning' },
  deleted: { zh: '已销毁', en: 'Destroyed', tone: 'neutral' },
};

export const OS_FAMILY_NAMES: Readonly<Record<string, string>> = {
  linux: 'Ubuntu',
  macos: 'macOS',
  windows: 'Windows',
};
