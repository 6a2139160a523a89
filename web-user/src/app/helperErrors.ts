/*
 * Turns a failure of any shape into words for the user. `parseHelperError` splits it into code,
 * reason and remaining text, and `knownHelperErrorText` looks for a reason first and then for a
 * code. When neither is known, `helperErrorText` falls back to a general sentence, while
 * `helperReason` falls back to the failure's own text.
 */
import { isRecord } from '@qd/core/json.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { Language, TextPair } from '@qd/core/text.ts';
import { currentLang } from '#kit/text/language.ts';

// Failures of the local execution program and of the host reach the page as plain errors. Their
// message begins with a code and may end in a reason: `CODE: text [reason=some_reason]`.

export interface HelperErrorInfo {
  /**
   * Undefined when the error has no `code` of its own and its message doesn't begin with one.
   */
  code?: string;
  reason?: string;
  /** The whole message. */
  raw: string;
  /** The message without what is meant for programs. */
  text: string;
}

/**
 * Stands for two reasons below, so a new wording reaches both.
 */
const DEVICE_REMOVED: TextPair = {
  zh: '这台设备已被移除，请重新登录后再试',
  en: 'This device has been removed. Sign in again and retry',
};
const SIGNED_OUT: TextPair = {
  zh: '登录已失效，请重新登录后再试',
  en: 'You’re signed out. Sign in again and retry',
};
const NOT_READY: TextPair = {
  zh: '本机运行服务没有就绪，请稍后重试',
  en: 'The local service isn’t ready. Try again shortly',
};

/** Says more than the code, so it goes first. */
const helperReasonTexts: Readonly<Record<string, TextPair>> = {
  plaintext_secret: {
    zh: '环境变量里有疑似密钥的明文。请改成 ${变量名} 引用，把值存到密钥里',
    en: 'An environment variable looks like a plaintext secret. Use a ${NAME} reference and store the value as a secret',
  },
  machine_revoked: DEVICE_REMOVED,
  machine_settings_local_only: {
    zh: '这台设备的设置只能在它自己的客户端里修改',
    en: 'This device’s settings can only be changed in its own app',
  },
  device_revoked: DEVICE_REMOVED,
  exec_on_other_machine: {
    zh: '这个任务的工具在另一台电脑上执行，不能转到这台电脑上继续。要在这台电脑上做，请新建任务',
    en: 'This task’s tools run on another computer, so it can’t continue here. Start a new task to work on this computer',
  },
  control_device_offline: {
    zh: '运行这个任务的设备已离线，请等它重新连接后再试',
    en: 'The device running this task is offline. Try again after it reconnects',
  },
  files_not_synced: {
    zh: '文件同步未完成，请稍后重试',
    en: 'Files haven’t finished syncing. Try again shortly',
  },
  not_origin_device: {
    zh: '这个项目只能在创建它的电脑上操作',
    en: 'This project can only be used on the computer that created it',
  },
  session_busy: {
    zh: '任务还在运行，本轮结束后再试',
    en: 'The task is still running. Try again after this turn',
  },
  project_not_on_cloud: {
    zh: '这个项目只在电脑上，不能移到云主机',
    en: 'This project only exists on a computer and can’t move to the cloud server',
  },
  runtime_outdated: {
    zh: '运行环境版本过旧，请稍后重试',
    en: 'The runtime is out of date. Try again later',
  },
};

/**
 * Searched when the reason is missing or has no text above. A code that isn't listed here leaves
 * the choice of words to the caller.
 */
const helperCodeTexts: Readonly<Record<string, TextPair>> = {
  SIGNED_OUT: SIGNED_OUT,
  UNAUTHENTICATED: SIGNED_OUT,
  FORBIDDEN: { zh: '没有权限执行这个操作', en: 'You don’t have permission to do this' },
  NOT_FOUND: { zh: '要操作的内容不存在或已被删除', en: 'It no longer exists or was deleted' },
  STALE_EPOCH: { zh: '任务状态已经变化，请刷新后重试', en: 'The task changed. Refresh and retry' },
  NOT_CONFIGURED: NOT_READY,
  NOT_INITIALIZED: NOT_READY,
  HELPER_UNAVAILABLE: NOT_READY,
  HELPER_NOT_READY: NOT_READY,
  LOCAL_EXEC_ENDED: {
    zh: '你断开了这个任务在这台电脑上的执行',
    en: 'You disconnected this task from running on this computer',
  },
  NO_FOLDER_DIALOG: {
    zh: '这个系统没有选择文件夹的窗口。请安装 zenity，再试一次',
    en: 'This system has no window for choosing folders. Install zenity and try again',
  },
  UNAVAILABLE: {
    zh: '服务暂时不可用，请稍后重试',
    en: 'The service is temporarily unavailable. Try again shortly',
  },
  RATE_LIMITED: { zh: '操作太频繁，请稍后重试', en: 'Too many requests. Try again shortly' },
};

const GENERIC_TEXT: TextPair = {
  zh: '操作没有完成，请稍后重试',
  en: 'That didn’t work. Try again shortly',
};

export interface HelperErrorTextOptions {
  /** The operation that failed, for the console. */
  scope: string;
  /**
   * When left out, the language in use at the time of the call.
   */
  locale?: Language;
  /** What the user reads of a failure that isn't known here. */
  generic?: TextPair;
}

/** What the user reads of the failure. The whole message goes to the console. */
export function helperErrorText(
  error: unknown,
  { scope, locale = currentLang(), generic = GENERIC_TEXT }: HelperErrorTextOptions,
): string {
  const info = parseHelperError(error);
  console.warn(`[helper] ${scope} 失败`, info.raw);
  return knownHelperErrorText(info, locale) ?? generic[locale];
}

/**
 * Undefined means that neither is known, so that each caller can choose its own fallback.
 */
export function knownHelperErrorText(
  { code, reason }: Pick<HelperErrorInfo, 'code' | 'reason'>,
  language: Language = currentLang(),
): string | undefined {
  return (lookUp(helperReasonTexts, reason) ?? lookUp(helperCodeTexts, code))?.[language];
}

/** What the failure itself says, without what is meant for programs. */
export function helperReason(error: unknown): TextPair | undefined {
  const info = parseHelperError(error);
  // An unlisted `TIMEOUT: slow disk` gives "slow disk" in both languages. A bare `TIMEOUT` leaves
  // an empty text, and the result is undefined.
  const zh = knownHelperErrorText(info, 'zh') ?? info.text;
  return zh ? { zh, en: knownHelperErrorText(info, 'en') ?? info.text } : undefined;
}

/**
 * At least three characters, then a colon or the end of the message: `BUSY: text` and `TIMEOUT`
 * have a code, `Io: text` and `BUSY now` have none.
 */
const LEADING_CODE = /^([A-Z][A-Z0-9_]{2,})(?::|$)/;
/**
 * Counts only at the end of the message, though white space may follow. Without the `g` flag
 * `exec` keeps no position between calls, so the constant can be shared.
 */
const TRAILING_REASON = /\[reason=([^\]\s]+)\]\s*$/;

export function parseHelperError(error: unknown): HelperErrorInfo {
  // Whatever isn't a record has no fields to read and goes through `String`, so null becomes the
  // message `null`.
  const { code, details, body, message } = isRecord(error) ? error : {};
  const raw = typeof message === 'string' ? message : String(error);
  // Without a match the mark is empty, and the cut below takes nothing away.
  const [mark = '', codeInMark] = LEADING_CODE.exec(raw) ?? [];
  // Fields of the error go before what its message says, yet the marks are cut from the text
  // either way. `BUSY: text [reason=x]` loses the five characters of `BUSY:`, then the bracket,
  // and is trimmed to `text`.
  return {
    code: textOf(code) ?? codeInMark,
    reason:
      reasonIn(details) ??
      reasonIn(isRecord(body) ? body.details : undefined) ??
      TRAILING_REASON.exec(raw)?.[1],
    raw,
    text: raw.slice(mark.length).replace(TRAILING_REASON, '').trim(),
  };
}

function reasonIn(details: unknown): string | undefined {
  return isRecord(details) ? textOf(details.reason) : undefined;
}

/**
 * An empty string counts as missing, so that `??` goes on to the next source.
 */
function textOf(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined;
}
