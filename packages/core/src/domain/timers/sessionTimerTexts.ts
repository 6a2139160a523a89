import type { TextPair } from '../../text.ts';

/** `{name}` is the timer's name, `{why}` a reason, `{at}` a time. */
export const sessionTimerTexts = {
  entry: { zh: '会话定时', en: 'Session timer' },
  queued: { zh: '定时', en: 'Timer' },
  renew: { zh: '续期', en: 'Renew' },
  renewDone: { zh: '已续期 7 天', en: 'Renewed for 7 days' },
  renewFailed: { zh: '续期失败：{why}', en: "Couldn't renew: {why}" },
  gone: { zh: '这个定时已不存在', en: 'This timer no longer exists' },
  triggered: { zh: '定时触发 · {name}', en: 'Timer fired · {name}' },
  ev: {
    created: { zh: '已创建定时「{name}」', en: 'Created timer “{name}”' },
    updated: { zh: '已修改定时「{name}」', en: 'Updated timer “{name}”' },
    renewed: { zh: '已续期定时「{name}」', en: 'Renewed timer “{name}”' },
    deleted: { zh: '已删除定时「{name}」', en: 'Deleted timer “{name}”' },
    skipped: {
      zh: '定时「{name}」本次已跳过：{why}',
      en: 'Timer “{name}” skipped this run: {why}',
    },
    expiring: {
      zh: '定时「{name}」即将到期（{at}），续期后再延 7 天',
      en: 'Timer “{name}” expires soon ({at}). Renew it to extend by 7 days',
    },
    expired: {
      zh: '定时「{name}」已到期，已停用',
      en: 'Timer “{name}” expired and was turned off',
    },
    cancelled: { zh: '定时「{name}」已停用', en: 'Timer “{name}” was turned off' },
    cancelledWhy: { zh: '定时「{name}」已停用：{why}', en: 'Timer “{name}” was turned off: {why}' },
    failed: {
      zh: '定时任务「{name}」这次没能执行：{why}；之后到点照常触发',
      en: 'Timer “{name}” didn’t run this time: {why}. It will still fire at the next scheduled time',
    },
    changed: { zh: '定时「{name}」有变化', en: 'Timer “{name}” changed' },
  },
} satisfies Record<string, TextPair | Record<string, TextPair>>;

/** Why a timer did or did not run, by the service's reason code. */
export const timerReasonTexts: Readonly<Record<string, TextPair>> = {
  delivered: { zh: '已发到会话', en: 'Sent to the session' },
  queued: { zh: '会话忙，已排队', en: 'Session busy; queued' },
  session_busy: { zh: '会话忙', en: 'Session busy' },
  session_paused: { zh: '会话已暂停', en: 'Session paused' },
  device_offline: { zh: '设备离线', en: 'Device offline' },
  env_not_running: { zh: '云主机未运行', en: 'Cloud server not running' },
  session_gone: { zh: '会话已不可用', en: 'Session unavailable' },
  entitlement_required: {
    zh: '需要有效订阅或可用额度',
    en: 'Needs an active subscription or available usage limit',
  },
  subscription_inactive: { zh: '订阅已失效', en: 'Subscription inactive' },
  user: { zh: '你已停用', en: 'Turned off by you' },
  agent: { zh: 'Agent 已停用', en: 'Turned off by the Agent' },
  consecutive_failures: { zh: '连续失败 3 次', en: 'Failed 3 times in a row' },
  queue_timeout_device_offline: {
    zh: '执行设备离线，排队超时',
    en: 'Device offline; timed out in queue',
  },
  queue_timeout_paused: { zh: '会话暂停，排队超时', en: 'Session paused; timed out in queue' },
  queue_timeout: { zh: '排队超时', en: 'Timed out in queue' },
};

/** Why a message that a timer had queued was taken out of the queue again. */
export const failedReasonTexts: Readonly<Record<string, TextPair>> = {
  queue_timeout_device_offline: {
    zh: '执行设备离线，排队超时已移出',
    en: 'the device was offline, so it timed out in the queue and was removed',
  },
  queue_timeout_paused: {
    zh: '会话已暂停，排队超时已移出',
    en: 'the session was paused, so it timed out in the queue and was removed',
  },
  queue_timeout: {
    zh: '到下一次触发时仍在排队，已移出',
    en: 'it was still queued at the next scheduled time and was removed',
  },
};
export const OTHER_FAILED_REASON: TextPair = {
  zh: '排队超时已移出',
  en: 'it timed out in the queue and was removed',
};

export const timerPanelTexts = {
  title: { zh: '会话定时', en: 'Session timers' },
  stopHint: {
    zh: '停止只停当前这一轮，定时继续',
    en: 'Stop ends only the current turn; timers keep running',
  },
  empty: { zh: '这个会话还没有定时', en: 'No timers in this session yet' },
  loading: { zh: '正在加载定时…', en: 'Loading timers…' },
  loadFailed: { zh: '加载定时失败', en: 'Couldn’t load timers' },
  retry: { zh: '重试', en: 'Retry' },
  close: { zh: '关闭', en: 'Close' },
  next: { zh: '下次触发', en: 'Next run' },
  plan: { zh: '周期 / 一次性', en: 'Repeat / One-time' },
  expires: { zh: '到期', en: 'Expires' },
  once: { zh: '一次性', en: 'One-time' },
  periodic: { zh: '周期', en: 'Repeating' },
  onBusy: { zh: '会话忙时', en: 'When busy' },
  busySkip: { zh: '跳过本次', en: 'Skip this run' },
  busyQueue: { zh: '排队等待', en: 'Wait in queue' },
  stateOff: { zh: '已停用', en: 'Off' },
  stateExpired: { zh: '已到期', en: 'Expired' },
  stateExpiring: { zh: '即将到期', en: 'Expiring soon' },
  runNow: { zh: '立即触发', en: 'Run now' },
  disable: { zh: '停用', en: 'Turn off' },
  enable: { zh: '启用', en: 'Turn on' },
  renew: { zh: '续期', en: 'Renew' },
  remove: { zh: '删除', en: 'Delete' },
  create: { zh: '新建定时', en: 'New timer' },
  prompt: { zh: '提示词', en: 'Prompt' },
  name: { zh: '名称（可选）', en: 'Name (optional)' },
  modeDelay: { zh: 'N 分钟后', en: 'In N minutes' },
  modeCron: { zh: '周期（cron）', en: 'Repeating (cron)' },
  minutes: { zh: '分钟后触发', en: 'Minutes until it runs' },
  cron: { zh: 'cron 表达式', en: 'Cron expression' },
  save: { zh: '创建', en: 'Create' },
  cancel: { zh: '取消', en: 'Cancel' },
  needPrompt: { zh: '请填写提示词', en: 'Enter a prompt' },
  badMinutes: {
    zh: '分钟数须为 1～10080 的整数',
    en: 'Minutes must be a whole number from 1 to 10080',
  },
  needCron: {
    zh: '请填写 cron 表达式（最小间隔 5 分钟）',
    en: 'Enter a cron expression (at least 5 minutes apart)',
  },
  renewFirst: { zh: '已到期，先续期再启用', en: 'Expired. Renew it before turning it on' },
} satisfies Record<string, TextPair>;

/** What the panel says when an action worked. */
const panelDoneTexts = {
  run: { zh: '已触发', en: 'Triggered' },
  toggleOn: { zh: '已启用', en: 'Turned on' },
  toggleOff: { zh: '已停用', en: 'Turned off' },
  renew: { zh: '已续期 7 天', en: 'Renewed for 7 days' },
  remove: { zh: '已删除', en: 'Deleted' },
  create: { zh: '已创建定时', en: 'Timer created' },
} satisfies Record<string, TextPair>;

export const sessionTimerPanelTexts = {
  ...timerPanelTexts,
  entryCount: { zh: '会话定时：{n} 个启用中', en: 'Session timers: {n} on' },
  done: panelDoneTexts,
  failed: { zh: '{what}失败：{why}', en: '{what} failed: {why}' },
};
