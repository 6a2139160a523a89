import type { Attachment, TurnEndReasons } from '@qd/contracts/events.ts';
import { GENERIC_ERROR_MSG } from '../../api/errors.ts';
import { lookUp } from '../../lookUp.ts';
import { formatPair, type TextPair } from '../../text.ts';
import { attachmentErrorMsg } from '../attachments/attachments.ts';
import { PLUS_SOURCE } from './modelSwitch.ts';
import type { ErrorPayload, ModelSwitchRecord, StatusPayload } from '../events/sessionEvent.ts';
import type { ModelSwitchItem, NoticeItem, NoticeTone } from '../fold/timelineItem.ts';
import { isSteeredStop, isTurnEndStatus } from '../events/turnEnd.ts';

/** A notice before the fold gives it its place in the timeline. */
export type Notice = Omit<NoticeItem, 'kind' | 'key'>;

/** What has happened in the current turn before a stop. */
export interface TurnProgress {
  turnOpen: boolean;
  turnEnded: boolean;
  upgradeNoticed: boolean;
  /** The user has just been told of the failure, by a card that knows how to go on. */
  failureShown: boolean;
}

/** The code of the passing error that a session reports while its cloud server updates. */
export const RUNNER_UPGRADING_CODE = 'runner_upgrading';

const CREDENTIAL_MISSING_CODE = 'credential_missing';
/** These name the trouble with a subscription better than a missing sign-in would. */
const SUBSCRIPTION_ERROR_CODES: ReadonlySet<string | undefined> = new Set([
  'subkey_invalid',
  'subscription_unauthorized',
  'subscription_expired',
  'subscription_inactive',
  'subscription_account_removed',
  'subscription_plan_insufficient',
]);
const NOT_LOGGED_IN = /^\s*not logged in\s*·\s*please run \/login\b/i;

const IMAGE_CONTENT_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];
const MAX_IMAGES = 8;

const SOURCE_LABELS: Readonly<Record<string, string>> = {
  gateway_issued: PLUS_SOURCE,
  user_api_key: 'BYOK',
  user_subscription: '订阅',
};
const sourceLabelTexts: Readonly<Record<string, TextPair>> = {
  user_subscription: { zh: '订阅', en: 'Subscription' },
};

const RUNNER_UPGRADING_MSG: TextPair = {
  zh: '云主机正在更新，稍候自动重试',
  en: 'Your cloud server is updating — retrying automatically',
};
/** Also said of a sleeping session whose events don't tell. */
export const DORMANT_MSG: TextPair = {
  zh: '会话已休眠，下次发消息自动恢复',
  en: 'This chat is asleep and wakes when you send a message',
};
const SHUTDOWN_STOP_MSG: TextPair = {
  zh: '云主机停机或替换，本轮已中断。已完成的步骤和文件都保留着，发消息可以继续。',
  en: 'Your cloud server stopped or was replaced, so this turn ended. Finished steps and files are kept — send a message to continue.',
};
const RUNNER_UPGRADE_INTERRUPT_MSG: TextPair = {
  zh: '云主机升级，本轮已中断，可以重发',
  en: 'Your cloud server upgraded and this turn stopped. You can resend',
};
/** What ends the pause is told only while it lasts. */
const HELPER_OFFLINE_STOP_MSG: TextPair = {
  zh: '执行设备已断开，这一轮已暂停',
  en: 'The device running this task disconnected, so this turn paused.',
};
const MACHINE_REVOKED_MSG: TextPair = {
  zh: '执行设备已被移除，本轮已中断。已完成的步骤都保留着；要继续，请新建任务。',
  en: 'The device running this task was removed, so this turn ended. Finished steps are kept — start a new task to continue.',
};
const TURN_STOPPED_MSG: TextPair = {
  zh: '本轮已停止。已完成的步骤和文件都保留着。',
  en: 'This turn stopped. Finished steps and files are kept.',
};
const RUN_INTERRUPTED_MSG: TextPair = {
  zh: '本轮已中断（环境暂时不在，就绪后可继续对话，不会自动重跑）',
  en: 'This turn was interrupted (the environment is temporarily unavailable). You can keep chatting once it’s ready; it won’t rerun automatically.',
};
const RUN_FAILED_MSG: TextPair = { zh: '运行失败，输出已保留', en: 'Run failed. Output is kept' };

const UPGRADED: Notice = { ...notice('warning', RUNNER_UPGRADE_INTERRUPT_MSG), rn: 'upgraded' };
const SHUT_DOWN: Notice = { ...notice('info', SHUTDOWN_STOP_MSG), rn: 'shutdown' };

const stopNotices: Readonly<Record<Exclude<TurnEndReasons['turn_stopped'], 'steered'>, Notice>> = {
  user_stopped: notice('info', TURN_STOPPED_MSG),
  helper_offline: { ...notice('info', HELPER_OFFLINE_STOP_MSG), rn: 'helper_offline' },
  machine_revoked: notice('warning', MACHINE_REVOKED_MSG),
  runner_upgrade: UPGRADED,
  shutdown: SHUT_DOWN,
};
const interruptNotices: Readonly<Record<TurnEndReasons['run_interrupted'], Notice>> = {
  runner_upgrade: UPGRADED,
  shutdown: SHUT_DOWN,
  runner_restarted: notice('warning', {
    zh: '云主机上的执行服务重启了，本轮已中断。已完成的步骤和文件都保留着，发消息可以接着继续。',
    en: 'The agent service on your cloud server restarted, so this turn stopped. Finished steps and files are kept — send a message to pick up where it left off.',
  }),
  lost: notice('warning', {
    zh: '云主机意外断开，本轮已中断。恢复后发消息可以继续。',
    en: 'Your cloud server went offline unexpectedly, so this turn stopped. Send a message to continue once it’s back.',
  }),
  planned_offline: notice('warning', {
    zh: '云主机维护或迁移，本轮已中断。恢复后发消息可以继续。',
    en: 'Your cloud server went offline for maintenance or migration, so this turn stopped. Send a message to continue once it’s back.',
  }),
  start_failed: notice('warning', {
    zh: '本轮没能在云主机上启动，发消息可以重试。',
    en: 'This turn couldn’t start on your cloud server. Send a message to try again.',
  }),
};

const CREDENTIAL_MISSING_MSG: TextPair = {
  zh: '这个 Agent 没有可用的登录凭据，这里不能执行 /login。点输入框里的模型，改用 Plus 或可用的订阅后重试；要用订阅，到设置 · 账户重新连接。',
  en: 'This agent has no sign-in credentials, and /login can’t be run here. Choose Plus or an available subscription from the model menu and try again, or reconnect your subscription in Settings · Account.',
};
const PLUGIN_SKIPPED_MSG: TextPair = {
  zh: '有插件这次没有生效',
  en: 'A plugin didn’t load this time',
};
const GITHUB_NO_REPO_ACCESS_MSG: TextPair = {
  zh: 'GitHub 没有这个仓库的授权',
  en: 'GitHub hasn’t granted access to this repository',
};
const ADJUST_ACTION_MSG: TextPair = { zh: '去调整', en: 'Adjust' };

const DESKTOP_CONTROL_MSG: TextPair = {
  zh: '你在云主机上操作了{duration}，Agent 不受影响',
  en: 'You used the cloud server for {duration}. The agent wasn’t affected.',
};

function notice(tone: NoticeTone, msg: TextPair): Notice {
  return { tone, text: msg.zh, msg };
}

/** Why a turn or the whole run stopped; nothing when that needs no word. */
export function stopNotice(payload: StatusPayload, turn: TurnProgress): Notice | undefined {
  const { status, reason } = payload;
  if (!isTurnEndStatus(status)) return undefined;
  switch (status) {
    case 'turn_completed':
      return undefined;
    case 'run_failed':
      return turn.failureShown ? undefined : notice('danger', RUN_FAILED_MSG);
    case 'run_interrupted':
      if (reason === 'runner_upgrade' && turn.upgradeNoticed) return undefined;
      if (!turn.turnOpen) return { ...notice('info', DORMANT_MSG), rn: 'dormant' };
      return lookUp(interruptNotices, reason) ?? notice('warning', RUN_INTERRUPTED_MSG);
    case 'turn_stopped':
      // The removal of a computer ends a pause, too.
      if (turn.turnEnded && reason !== 'machine_revoked') return undefined;
      if (isSteeredStop(payload)) return undefined;
      return lookUp(stopNotices, reason) ?? stopNotices.user_stopped;
    default:
      return status satisfies never;
  }
}

/** For an error with `RUNNER_UPGRADING_CODE`. */
export function upgradingNotice({ message }: ErrorPayload): Notice {
  const text: Notice = message
    ? { tone: 'info', text: message }
    : notice('info', RUNNER_UPGRADING_MSG);
  return { ...text, icon: 'loader', rn: 'upgrading' };
}

/** For an error with any other code. */
export function errorEventNotice(payload: ErrorPayload): Notice {
  const { code, message } = payload;
  if (code === 'plugin_skipped') return hintNotice(message, PLUGIN_SKIPPED_MSG);
  if (code === 'github_no_repo_access') return repoAccessNotice(message);

  if (isCredentialMissing(payload)) {
    const detail = code === CREDENTIAL_MISSING_CODE ? '' : message?.trim();
    return { ...notice('danger', CREDENTIAL_MISSING_MSG), ...(detail && { detail }) };
  }

  const msg = attachmentErrorMsg(code) ?? (message ? undefined : GENERIC_ERROR_MSG);
  const text: Notice = msg ? notice('danger', msg) : { tone: 'danger', text: message ?? '' };
  return { ...text, ...(code && { code }) };
}

/** Whether an agent has no sign-in to work with. */
export function isCredentialMissing(payload: ErrorPayload | undefined): boolean {
  if (payload?.code === CREDENTIAL_MISSING_CODE) return true;
  if (SUBSCRIPTION_ERROR_CODES.has(payload?.code)) return false;
  return NOT_LOGGED_IN.test(payload?.message ?? '');
}

function hintNotice(text: string | undefined, fallback: TextPair): Notice {
  const hint: Notice = text ? { tone: 'info', text } : notice('info', fallback);
  return { ...hint, icon: 'info' };
}

/** The message ends in a link to the settings where the user grants access; it becomes a button. */
function repoAccessNotice(message = ''): Notice {
  const url = /https:\/\/\S+/.exec(message)?.[0].replace(/[)）。，,.]+$/, '');
  if (url === undefined) return hintNotice(message, GITHUB_NO_REPO_ACCESS_MSG);

  const text = message
    .replace(url, () => '')
    .replace(/[:：(（][\s)）。，,.]*$/, '')
    .trim();
  const action = { label: ADJUST_ACTION_MSG.zh, url, labelMsg: ADJUST_ACTION_MSG };
  return { ...hintNotice(text, GITHUB_NO_REPO_ACCESS_MSG), action };
}

/** "user", or how the service itself switched the model. */
export function modelSwitchReason({ model_switch: record }: StatusPayload): string | undefined {
  return switchReason(record?.reason);
}

export function modelSwitchItem(record: ModelSwitchRecord): Omit<ModelSwitchItem, 'kind' | 'key'> {
  const { from, to, compacted, compact_result: compactResult } = record;
  const { model, src, gid } = to;
  const reason = switchReason(record.reason);
  const sourceMsg = lookUp(sourceLabelTexts, src);

  return {
    to: model,
    compacted,
    ...(reason && reason !== 'user' && { reason, from, toRef: to }),
    ...(src && { source: lookUp(SOURCE_LABELS, src) ?? src }),
    ...(sourceMsg && { sourceMsg }),
    ...(src === 'user_subscription' && gid && { sourceRef: gid }),
    ...(src === 'user_api_key' && gid && { byokRef: gid }),
    ...(from?.model === model && { sourceOnly: true }),
    ...(compactResult && { compactResult }),
  };
}

function switchReason(reason: string | undefined): string | undefined {
  const isKnown =
    reason === 'user' || reason === 'auto_fallback' || reason === 'auto_fallback_restore';
  return isKnown ? reason : undefined;
}

/** The pictures of an answer that the timeline can show. */
export function imageAttachments(
  attachments: readonly Attachment[] | undefined,
): Attachment[] | undefined {
  const images = attachments?.filter(
    ({ kind, ref, content_type: type }) =>
      (kind === 'file' || kind === 'image') && ref && (!type || IMAGE_CONTENT_TYPES.includes(type)),
  );
  return images?.length ? images.slice(0, MAX_IMAGES) : undefined;
}

/** After the user worked on the cloud server's desktop. */
export function desktopControlEndedText(seconds = 0): TextPair {
  const minutes = Math.round(seconds / 60);
  return formatPair(DESKTOP_CONTROL_MSG, {
    duration:
      seconds < 60
        ? { zh: '不到 1 分钟', en: 'under a minute' }
        : { zh: ` ${minutes} 分钟`, en: `${minutes} min` },
  });
}
