import { formatPair, type TextPair } from '@qd/core/text.ts';
import type { IconName } from '#kit/ui/index.ts';
import { firstErrorLine, type ErrorNotice } from './errorNotice.ts';
import { noticeTexts } from './noticeTexts.ts';

export type NoticeKind =
  | 'preview'
  | 'offline'
  | 'auth'
  | 'plan'
  | 'balance'
  | 'forbidden'
  | 'large'
  | 'rate'
  | 'timeout'
  | 'server'
  | 'other';

/** How a failure is shown, and what the user can do about it. */
export interface NoticeClass {
  kind: NoticeKind;
  tone: 'error' | 'warn';
  icon: IconName;
  title: TextPair;
  hint: readonly HintPiece[];
  /** Seconds until it is tried again. */
  count?: number;
  act?: 'retry' | WayOn;
}

/** What helps outside the page on which something failed. */
export type WayOn = 'login' | 'topup' | 'upgrade';

export interface HintPiece {
  text: TextPair | string;
  /** Set in code type. */
  code?: boolean;
}

interface ErrorKind {
  kind: NoticeKind;
  test: (notice: ErrorNotice) => boolean;
  show: (notice: ErrorNotice) => Omit<NoticeClass, 'kind' | 'tone'> & { tone?: 'warn' };
}

const OFFLINE = /failed to fetch|network ?error|ECONNRESET|ERR_INTERNET_DISCONNECTED/i;
const NO_BALANCE = /insufficient[_ ](?:balance|quota)/i;
const TIMED_OUT = /timed? ?out/i;
const DEFAULT_WAIT_SECONDS = 15;

const OTHER: ErrorKind = {
  kind: 'other',
  test: () => true,
  show: ({ message }) => ({
    icon: 'warn',
    title: noticeTexts.otherTitle,
    hint: [{ text: firstErrorLine(message) || noticeTexts.otherHint }],
    act: 'retry',
  }),
};

/** Every kind of failure. The first whose test passes has the say, so the order counts. */
const ERROR_KINDS: readonly ErrorKind[] = [
  {
    kind: 'preview',
    test: ({ source }) => source === 'preview',
    show: ({ target }) => ({
      icon: 'globe',
      title: noticeTexts.previewTitle,
      hint: [{ text: target || 'localhost', code: true }, { text: noticeTexts.previewHint }],
      act: 'retry',
    }),
  },
  {
    kind: 'offline',
    test: ({ code, message }) => code === 'offline' || OFFLINE.test(message),
    show: ({ hasUnsent }) => ({
      tone: 'warn',
      icon: 'wifi-off',
      title: noticeTexts.offlineTitle,
      hint: [{ text: hasUnsent ? noticeTexts.offlineUnsentHint : noticeTexts.offlineHint }],
      act: 'retry',
    }),
  },
  {
    kind: 'auth',
    test: ({ status }) => status === 401,
    show: () => ({
      icon: 'lock',
      title: noticeTexts.authTitle,
      hint: [{ text: noticeTexts.authHint }],
      act: 'login',
    }),
  },
  {
    kind: 'plan',
    test: ({ code }) => code === 'PLAN_REQUIRED',
    show: () => ({
      tone: 'warn',
      icon: 'wallet',
      title: noticeTexts.planTitle,
      hint: [{ text: noticeTexts.planHint }],
      act: 'upgrade',
    }),
  },
  {
    kind: 'balance',
    test: ({ status, code, message }) => status === 402 || NO_BALANCE.test(code || message),
    show: () => ({
      tone: 'warn',
      icon: 'wallet',
      title: noticeTexts.balanceTitle,
      hint: [{ text: noticeTexts.balanceHint }],
      act: 'topup',
    }),
  },
  {
    kind: 'forbidden',
    test: ({ status }) => status === 403,
    show: ({ target }) => ({
      icon: 'lock',
      title: noticeTexts.forbiddenTitle,
      hint: [
        {
          text: target
            ? formatPair(noticeTexts.forbiddenTarget, { target })
            : noticeTexts.forbiddenHint,
        },
      ],
    }),
  },
  {
    kind: 'large',
    test: ({ status }) => status === 413,
    show: ({ target }) => ({
      icon: 'file',
      title: noticeTexts.largeTitle,
      hint: target
        ? [{ text: target, code: true }, { text: ' ' }, { text: noticeTexts.largeHint }]
        : [{ text: noticeTexts.largeHintNoTarget }],
    }),
  },
  {
    kind: 'rate',
    test: ({ status }) => status === 429,
    show: ({ retryAfter }) => ({
      tone: 'warn',
      icon: 'timer',
      title: noticeTexts.rateTitle,
      // The countdown stands there.
      hint: [],
      count: retryAfter || DEFAULT_WAIT_SECONDS,
      act: 'retry',
    }),
  },
  {
    kind: 'timeout',
    test: ({ status, message }) => status === 408 || status === 504 || TIMED_OUT.test(message),
    show: () => ({
      icon: 'time',
      title: noticeTexts.timeoutTitle,
      hint: [{ text: noticeTexts.timeoutHint }],
      act: 'retry',
    }),
  },
  {
    kind: 'server',
    test: ({ status = 0 }) => status >= 500,
    show: ({ status = 0 }) => ({
      icon: 'cloud-off',
      title: noticeTexts.serverTitle,
      hint: [{ text: formatPair(noticeTexts.serverHint, { status }) }],
      act: 'retry',
    }),
  },
  OTHER,
];

export function classifyError(notice: ErrorNotice): NoticeClass {
  const { kind, show } = ERROR_KINDS.find(({ test }) => test(notice)) ?? OTHER;
  return { kind, tone: 'error', ...show(notice) };
}
