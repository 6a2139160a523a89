/*
 * Turns a failure of the local program into a sentence in the user's language. The code is picked
 * out of the error's message, then looked up in the table for the task at hand, listing sessions
 * or preparing one. A code that the table lacks goes into a general sentence in brackets, and an
 * error with no code gets the plain one. The same code also decides whether a restart is worth
 * offering.
 */
import { lookUp } from '@qd/core/lookUp.ts';
import { messageOf } from '@qd/core/messageOf.ts';
import { formatMessage, type Language, type TextPair } from '@qd/core/text.ts';

// The host's failures begin with a code, as in "BUSY: …". The user reads a text of the page's own.

const errorTexts = {
  helperDown: {
    zh: '本机助手没有就绪，请稍后重试',
    en: 'The local helper isn’t ready. Try again later',
  },
  helperStuck: {
    zh: '本机助手没有响应，请重启客户端后重试',
    en: 'The local helper isn’t responding. Restart the app and try again',
  },
  scan: {
    zh: '读取本机会话时出错，请重试',
    en: 'Couldn’t read sessions on this computer. Try again',
  },
  scanCode: {
    zh: '读取本机会话时出错（{code}），请重试',
    en: 'Couldn’t read sessions on this computer ({code}). Try again',
  },
  tooLarge: { zh: '会话太大，不能超过 50 MB', en: 'The session is too large (max 50 MB)' },
  notFound: {
    zh: '本机找不到这个会话了，请刷新列表',
    en: 'This session is no longer on this computer. Refresh the list',
  },
  busy: {
    zh: '待上传的会话太多，请稍后再试',
    en: 'Too many sessions waiting to upload. Try again later',
  },
  prepare: {
    zh: '读取并打码本机会话时出错，请重试',
    en: 'Couldn’t read and redact this session. Try again',
  },
  prepareCode: {
    zh: '读取并打码本机会话时出错（{code}），请重试',
    en: 'Couldn’t read and redact this session ({code}). Try again',
  },
} satisfies Record<string, TextPair>;

const helperTexts: Record<string, TextPair> = {
  HELPER_UNAVAILABLE: errorTexts.helperDown,
  HELPER_EXITED: errorTexts.helperDown,
  HELPER_TIMEOUT: errorTexts.helperDown,
  HELPER_NOT_READY: errorTexts.helperStuck,
};
/**
 * Only for preparing a session. While listing, NOT_FOUND has no text of its own and so appears as
 * a code in brackets. A refused argument reads like a missing session here.
 */
const prepareTexts: Record<string, TextPair> = {
  ...helperTexts,
  TOO_LARGE: errorTexts.tooLarge,
  NOT_FOUND: errorTexts.notFound,
  INVALID_ARGUMENT: errorTexts.notFound,
  BUSY: errorTexts.busy,
};
/** A restart of the local execution program may help. */
const HOST_DOWN = ['HELPER_UNAVAILABLE', 'HELPER_NOT_READY'];

export function scanErrorText(error: unknown, language: Language): string {
  return textOf(error, language, {
    known: helperTexts,
    coded: errorTexts.scanCode,
    plain: errorTexts.scan,
  });
}

export function prepareErrorText(error: unknown, language: Language): string {
  return textOf(error, language, {
    known: prepareTexts,
    coded: errorTexts.prepareCode,
    plain: errorTexts.prepare,
  });
}

/**
 * Narrower than the texts suggest: HELPER_EXITED and HELPER_TIMEOUT share their sentence with
 * HELPER_UNAVAILABLE, yet give false here. An error without a code gives false too.
 */
export function isHostDown(error: unknown): boolean {
  return HOST_DOWN.includes(codeOf(error) ?? '');
}

interface Texts {
  known: Record<string, TextPair>;
  /** For any other code. */
  coded: TextPair;
  plain: TextPair;
}

function textOf(error: unknown, language: Language, { known, coded, plain }: Texts): string {
  const code = codeOf(error);
  if (code === undefined) return plain[language];
  // The code is passed along for whichever text is chosen, but only the `coded` ones have a place
  // for it.
  return formatMessage(lookUp(known, code) ?? coded, language, { code });
}

/**
 * The first run of at least three capitals, digits or underscores that starts with a letter and
 * ends at a colon. It may stand anywhere in the message, so a prefix such as "Error: " does no
 * harm: "Error: BUSY: 8" gives BUSY, while "it broke" gives undefined.
 */
function codeOf(error: unknown): string | undefined {
  return /\b([A-Z][A-Z0-9_]{2,}):/.exec(messageOf(error))?.[1];
}
