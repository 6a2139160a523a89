/*
 * Holds the words for links to this computer and chooses among them by state and reason. A link
 * has two texts: a short one for its state, which always exists, and a longer one for its reason,
 * which may be missing. Failed actions get a third form that names the action and the cause.
 */
import { lookUp } from '@qd/core/lookUp.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { helperReason } from '#app/helperErrors.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { isRefusedHere, type LinkState } from './execViews.ts';

export const linkTexts = {
  failed: { zh: '{what}失败：{why}', en: '{what} failed: {why}' },
  notReady: {
    zh: '任务还没准备好，请稍后再试。',
    en: 'The task isn’t ready yet. Try again shortly.',
  },
  thisTask: { zh: '这个任务', en: 'This task' },
  manage: { zh: '机器与授权', en: 'Machines & access' },
  linkFolder: { zh: '关联文件夹', en: 'Link folder' },
} satisfies Record<string, TextPair>;

/**
 * The keys `connected` and `connecting` must stay equal to the link states of that name, since
 * `linkStateText` uses the state itself as the key.
 */
const states = {
  unavailable: { zh: '执行机器不可用', en: 'Execution machine unavailable' },
  replaced: {
    zh: '已在另一处连接，此处已断开',
    en: 'Connected elsewhere, so this one disconnected',
  },
  updating: { zh: '服务端正在更新，马上重连', en: 'The server is updating. Reconnecting shortly' },
  connected: { zh: '已连接', en: 'Connected' },
  connecting: { zh: '正在重连…', en: 'Reconnecting…' },
} satisfies Record<string, TextPair>;

/**
 * The reason only refines a state it belongs to: 'replaced' counts for a stopped link and
 * 'server_restart' for an offline one. Other stopped or offline links, such as 'revoked' or
 * 'network', fall through to the plain word for disconnected.
 */
export function linkStateText(state: LinkState, reason: string | null): TextPair {
  if (state === 'stopped' && isRefusedHere(reason)) return states.unavailable;
  if (state === 'stopped' && reason === 'replaced') return states.replaced;
  if (state === 'offline' && reason === 'server_restart') return states.updating;
  if (state === 'connected' || state === 'connecting') return states[state];
  return commonWords.disconnected;
}

/**
 * Keyed by the reason as the program sends it. A reason without an entry gives no text, so a new
 * one has to be added here before users can read about it.
 */
const reasons: Readonly<Record<string, TextPair>> = {
  reconnecting: {
    zh: '服务端断开了连接，正在自动重连',
    en: 'The server dropped the connection. Reconnecting automatically',
  },
  server_restart: {
    zh: '服务端正在更新，马上重连',
    en: 'The server is updating. Reconnecting shortly',
  },
  network: {
    zh: '网络不通，正在自动重连',
    en: 'No network connection. Reconnecting automatically',
  },
  signed_out: {
    zh: '登录已过期，重新登录后自动连接',
    en: 'Your sign-in expired. Sign in again to reconnect automatically',
  },
  computer_not_running: { zh: '云主机没有运行', en: 'The cloud server isn’t running' },
  runtime_outdated: {
    zh: '云主机上的运行组件正在升级',
    en: 'The runtime on the cloud server is updating',
  },
  revoked: {
    zh: '你断开了这个任务在这台电脑上的执行',
    en: 'You disconnected this task from running on this computer',
  },
  exec_disabled: {
    zh: '执行机器不可用：这台电脑没有允许执行',
    en: 'Execution machine unavailable: execution isn’t allowed on this computer',
  },
  outside_scope: {
    zh: '执行机器不可用：项目不在这台电脑的「指定目录」里',
    en: 'Execution machine unavailable: the project is outside this computer’s selected folders',
  },
  folder_missing: {
    zh: '项目文件夹不在原来的位置了',
    en: 'The project’s folder is no longer where it was',
  },
  need_subscription: { zh: '需要有效的订阅', en: 'An active subscription is required' },
};
const REFUSED: TextPair = { zh: '连接被拒绝（{detail}）', en: 'Connection refused ({detail})' };

/** Why a link is down, where there is something to say. */
export function linkReasonText(reason: string | null): TextPair | undefined {
  // This kind of reason carries its detail after the prefix: 'open:busy' is shown with 'busy' in
  // the brackets. It can't be looked up in the table, because the detail varies.
  if (reason?.startsWith('open:')) {
    return formatPair(REFUSED, { detail: reason.slice('open:'.length) });
  }
  // A null reason becomes undefined here, the form in which `lookUp` is given a missing key.
  return lookUp(reasons, reason ?? undefined);
}

/** For something the user asked of this computer's program. */
export function actionFailedText(what: TextPair, error: unknown): TextPair {
  return formatPair(linkTexts.failed, { what, why: helperReason(error) ?? commonWords.tryAgain });
}
