/*
 * Works out what a quota pause means for the user: which account ran out, which others can replace
 * it, which allowance is used up and how long that lasts. The functions are pure, and the current
 * time is passed in. The session's own pause detail takes precedence; without it, the account
 * comes from the session's older fields and the window from the rate windows of the offered model
 * groups. The resulting window is turned into a sentence in both languages.
 */
import type {
  ModelChoiceGroup,
  ModelConfig,
  RateWindow,
  SubscriptionAccount,
} from '@qd/contracts/models.ts';
import type { Session } from '@qd/contracts/session.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { subscriptionAccountId } from '../sourceNames.ts';
import { quotaTexts as texts } from './noticeTexts.ts';

const MINUTE_MS = 60_000;

/** The subscription account whose allowance a session has used up. */
export interface PausedAccount {
  provider?: string;
  /**
   * Can come with or without the form of a full account id, so pass it through
   * `subscriptionAccountId` before comparing.
   */
  ref?: string;
}

export function pausedAccount(session: Session): PausedAccount {
  const { subscription_provider, source_ref, pause_detail } = session;
  if (!pause_detail) return { provider: subscription_provider, ref: source_ref };
  // A detail without an account id leaves `ref` undefined on purpose of this branch: `source_ref`
  // isn't used in its place, and `sameProviderAccounts` then falls back to the provider.
  return {
    provider: pause_detail.subscription_provider ?? subscription_provider,
    ref: pause_detail.subscription_account_id,
  };
}

export interface ProviderAccounts {
  /**
   * Undefined when the configuration doesn't list the paused account, for instance before its
   * subscriptions are known.
   */
  current?: SubscriptionAccount;
  /** The others that can take over. */
  others: readonly SubscriptionAccount[];
}

/** Older sessions name the provider in place of the account. */
export function sameProviderAccounts(
  { provider, ref = provider }: PausedAccount,
  { subscriptions = [] }: ModelConfig,
): ProviderAccounts {
  const id = ref && subscriptionAccountId(ref);
  const current = subscriptions.find(({ account_id }) => account_id === id);
  // Compares by object identity, which works because `current` was taken from this same array. If
  // no current account was found, nothing is excluded by that condition.
  const others = subscriptions.filter(
    (account) =>
      account !== current &&
      account.provider === provider &&
      account.state === 'active' &&
      !account.disconnecting,
  );
  return { current, others };
}

/** Which allowance is used up, and until when. */
export interface PausedWindow {
  kind?: RateWindow['kind'];
  leftMs?: number;
}

/**
 * An empty result is valid and means that neither window nor time is known. Of several used-up
 * windows the one that ends last counts, because the account stays blocked until then.
 */
export function pausedWindow(
  session: Session,
  groups: readonly ModelChoiceGroup[],
  now: number,
): PausedWindow {
  const { pause_detail: detail } = session;
  if (detail) return { kind: detail.window, leftMs: timeLeft(detail.resets_at, now) };

  const { provider, ref } = pausedAccount(session);
  // A group without a `source_ref` is accepted on its provider alone. Windows that have already
  // reset or have no readable time are dropped, even if their status still says rejected.
  const rejected = groups
    .filter(
      ({ source, provider: offered, source_ref }) =>
        source === 'user_subscription' &&
        offered === provider &&
        (!source_ref ||
          subscriptionAccountId(source_ref) === subscriptionAccountId(ref ?? provider ?? '')),
    )
    .flatMap(({ rate_windows = [] }) => rate_windows)
    .filter(({ status }) => status === 'rejected')
    .map(({ kind, resets_at }) => ({ kind, leftMs: timeLeft(resets_at, now) }))
    .filter(({ leftMs }) => leftMs !== undefined);
  // The assertions hold because the filter above removed entries without a time. With 30 and 90
  // minutes left, 90 sorts first and is taken.
  return rejected.toSorted((a, b) => b.leftMs! - a.leftMs!)[0] ?? {};
}

/** In milliseconds. Nothing for a moment that has passed. */
function timeLeft(at: string | undefined, now: number): number | undefined {
  // A missing or unparsable time becomes NaN, and as NaN > 0 is false, it ends up undefined just
  // like a moment that has passed.
  const left = at === undefined ? Number.NaN : Date.parse(at) - now;
  return left > 0 ? left : undefined;
}

export function quotaDescription(name: TextPair, { kind, leftMs }: PausedWindow): TextPair {
  // Other kinds have no wording and are described as the general usage limit.
  const window = kind === 'five_hour' ? texts.fiveHours : undefined;
  if (leftMs === undefined) {
    return window
      ? formatPair(texts.windowOnly, { name, window })
      : formatPair(texts.neither, { name });
  }
  const after = resetTimeText(leftMs);
  return window
    ? formatPair(texts.windowAndTime, { name, window, after })
    : formatPair(texts.timeOnly, { name, after });
}

function resetTimeText(leftMs: number): TextPair {
  // Rounds up, so 30 seconds read as 1 minute. As `leftMs` is above zero here, the text can't say
  // 0 minutes.
  const minutes = Math.ceil(leftMs / MINUTE_MS);
  // 134 minutes give h = 2 and m = 14; 120 give 2 and 0, where the minutes are left out.
  const h = Math.floor(minutes / 60);
  const m = minutes % 60;
  if (h === 0) return formatPair(texts.minutes, { m });
  return m === 0 ? formatPair(texts.hours, { h }) : formatPair(texts.hoursAndMinutes, { h, m });
}

/** Tells one pause from the next, so that a notice that was put away comes back for it. */
export function pauseKey(session: Session): string {
  // Fields that change during a pause, such as the revision, must stay out of the key, or a
  // dismissed notice would return. The `seq:` prefix keeps a sequence number from being mistaken
  // for a turn time.
  const { session_id, pause_reason = '', last_turn_at, last_seq } = session;
  return [session_id, pause_reason, last_turn_at ?? `seq:${last_seq}`].join('|');
}

/** What an account is, below its name. */
export function accountDetailLine(
  provider: string,
  { plan_label, account_hint }: SubscriptionAccount,
): string {
  // Filtering out empty parts avoids a stray space or separator when the plan or the hint is
  // missing.
  const plan = [provider, plan_label].filter(Boolean).join(' ');
  return [plan, account_hint].filter(Boolean).join(' · ');
}
