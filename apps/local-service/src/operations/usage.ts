/*
 * Answers a usage query by working out a sample user's requests on the spot and adding them up by
 * day, model, session or credential. The handler checks the parameters, has `bucketBy` choose one
 * grouping function, then walks the uses from `usesOf`, drops those outside the time range or the
 * wanted sources, and merges the rest into a map with `withUse`. The uses aren't stored: they
 * follow from the clock and the sessions in the state, so the same state and time give the same
 * answer.
 */
import type { QueryUsageResponse, UsageBucket } from '@qd/contracts/usage.ts';
import { owns, type CallContext, type OperationHandlers } from '../operation.ts';
import { invalid, readFlag, readText, requireText } from '../params.ts';
import { SAMPLE_USER } from '../people.ts';

/** One use of a model: the requests of an hour. */
interface Use {
  atMs: number;
  source: string;
  credential: 'platform' | 'byok' | 'subscription';
  provider?: string;
  model: string;
  /** Empty for the assistant. */
  sessionId: string;
  title?: string;
  inputTokens: number;
  outputTokens: number;
  /** For a million tokens. Nothing is known of what others cost. */
  priceUsd?: number;
  /**
   * How many requests within a priced use have no known cost.
   */
  uncosted?: number;
}

const HOUR_MS = 60 * 60_000;
const DAY_MS = 24 * HOUR_MS;
/** The clock may change once more to winter time than to summer time in it. */
const LONGEST_MS = 366 * DAY_MS + HOUR_MS;
const SAMPLE_DAYS = 200;

const KINDS = ['session', 'schedule', 'side_chat', 'assistant', 'compact'];

/** What the models were used for, and on whose account. */
const SAMPLE_USES: readonly (Pick<Use, 'source' | 'credential' | 'model'> & Partial<Use>)[] = [
  { source: 'session', credential: 'platform', model: 'claude-opus-5-5', priceUsd: 9 },
  { source: 'session', credential: 'subscription', provider: 'claude', model: 'claude-opus-5-5' },
  { source: 'assistant', credential: 'platform', model: 'gpt-5.5-mini', priceUsd: 0.6 },
  {
    source: 'session',
    credential: 'byok',
    model: 'gpt-5.5-mini',
    priceUsd: 0.6,
    uncosted: 2,
  },
  { source: 'schedule', credential: 'subscription', provider: 'chatgpt', model: 'gpt-6.1-luna' },
  { source: 'side_chat', credential: 'platform', model: 'claude-haiku-5-5', priceUsd: 2 },
  { source: 'compact', credential: 'byok', model: 'team/unlisted-model' },
];

export const usageHandlers = {
  'usage.Query'(params, context): QueryUsageResponse {
    const from = readTime(requireText(params, 'from'), 'from');
    const to = readTime(requireText(params, 'to'), 'to');
    // The range takes in `from` and leaves out `to`, so two equal times are allowed and give no
    // buckets.
    if (to < from || to - from > LONGEST_MS) throw invalid('to');
    // An absent list means every kind. An empty text isn't absent: it splits into one empty name,
    // which the next line refuses.
    const sources = readText(params, 'sources')?.split(',') ?? KINDS;
    if (!sources.every((source) => KINDS.includes(source))) throw invalid('sources');
    // This runs before the loop, so a wrong grouping or time zone is refused even for a user
    // without any uses.
    const bucketOf = bucketBy(
      requireText(params, 'group_by'),
      readFlag(params, 'split_credential') ?? false,
      readText(params, 'tz') ?? 'UTC',
    );

    const buckets = new Map<string, UsageBucket>();
    let firstMs = Infinity;
    for (const use of usesOf(context)) {
      if (use.atMs < from || use.atMs >= to || !sources.includes(use.source)) continue;
      firstMs = Math.min(firstMs, use.atMs);
      const bucket = bucketOf(use);
      // With split credentials one model can have several buckets, so the key alone isn't enough:
      // `claude-opus-5-5` on the platform and on a subscription must stay apart. JSON keeps the
      // parts distinct and writes an absent one as null.
      const id = JSON.stringify([bucket.key, bucket.credential_class, bucket.provider]);
      // The fresh bucket counts only for the first use of its id; later uses add to the stored
      // one. The map keeps the order in which ids were first met, and that is the order of the
      // answer.
      buckets.set(id, withUse(buckets.get(id) ?? bucket, use));
    }
    // `first_at` is left out when no use matched, as `toISOString` would throw on Infinity.
    return {
      buckets: [...buckets.values()],
      ...(Number.isFinite(firstMs) && { first_at: new Date(firstMs).toISOString() }),
    };
  },
} satisfies OperationHandlers;

function readTime(text: string, field: string): number {
  const time = Date.parse(text);
  if (Number.isNaN(time)) throw invalid(field);
  return time;
}

function bucketBy(
  groupBy: string,
  splitsCredentials: boolean,
  timeZone: string,
): (use: Use) => UsageBucket {
  switch (groupBy) {
    case 'day': {
      // The formatter is made once per query and shared by all uses. It decides in the caller's
      // time zone which day a moment belongs to.
      const dayOf = dayFormat(timeZone);
      return ({ atMs }) => ({ key: dayOf.format(atMs) });
    }
    case 'model':
      return ({ model, credential, provider }) => ({
        key: model,
        ...(splitsCredentials && { credential_class: credential, ...(provider && { provider }) }),
      });
    case 'session':
      return ({ sessionId, title }) => ({ key: sessionId, ...(title && { title }) });
    case 'credential_source':
      return ({ credential, provider }) => ({ key: credential, ...(provider && { provider }) });
    default:
      throw invalid('group_by');
  }
}

/** Writes a day as 2026-03-10. */
function dayFormat(timeZone: string): Intl.DateTimeFormat {
  try {
    // The constructor throws a RangeError for an unknown time zone, which becomes an ordinary
    // refusal of `tz`.
    return new Intl.DateTimeFormat('en-CA', { timeZone });
  } catch {
    throw invalid('tz');
  }
}

function withUse(bucket: UsageBucket, use: Use): UsageBucket {
  const { inputTokens, outputTokens, priceUsd, uncosted = 0 } = use;
  // Undefined without a price. With one, 40,000 tokens in and 3,333 out at 9 dollars a million
  // cost 0.389997.
  const costUsd = priceUsd && ((inputTokens + outputTokens) / 1_000_000) * priceUsd;
  // A use without a price counts as one uncosted request. A priced one adds only its own
  // `uncosted`, which is 0 unless given.
  const withoutPrice = (bucket.uncosted_requests ?? 0) + (priceUsd ? uncosted : 1);
  // Costs stay absent until a priced use comes. A later use without a price leaves the earlier sum
  // as it was, through the spread of `bucket`.
  return {
    ...bucket,
    input_tokens: (bucket.input_tokens ?? 0) + inputTokens,
    output_tokens: (bucket.output_tokens ?? 0) + outputTokens,
    ...(costUsd && { cost_usd: (bucket.cost_usd ?? 0) + costUsd }),
    ...(withoutPrice > 0 && { uncosted_requests: withoutPrice }),
  };
}

/** The sample user has worked for the last 200 days, with some days and two weeks off. */
function usesOf(context: CallContext): Use[] {
  const { state, user } = context;
  if (user.user_id !== SAMPLE_USER.user_id) return [];

  const chats = [...state.sessions.values()]
    .map(({ session }) => session)
    .filter((session) => owns(context, session.workspace_id))
    .slice(0, 12)
    .map(({ session_id, title }) => ({ sessionId: session_id, title }));
  // One that is gone has no title any more.
  const sessions = [...chats, { sessionId: 's_gone', title: undefined }];
  // Days are counted in UTC from the epoch, whatever time zone the query asks for.
  const today = Math.floor(state.now() / DAY_MS);

  return Array.from({ length: SAMPLE_DAYS }, (_, daysAgo) => daysAgo)
    .filter((daysAgo) => daysAgo % 7 !== 3 && (daysAgo < 60 || daysAgo >= 74))
    .flatMap((daysAgo) =>
      SAMPLE_USES.filter((_, index) => (daysAgo + index) % 3 !== 1).map((use, index): Use => {
        // The index here counts what the filter left of that day, not the place in `SAMPLE_USES`.
        // The sum spreads the tokens from 40,000 to 939,999 and is the same each time: one day
        // ago, index 1 gives 152,648.
        const tokens = 40_000 + ((daysAgo * 7919 + index * 104_729) % 900_000);
        // The gone session is always in the list, so its length is never 0 and the remainder
        // always finds an entry.
        const chat = sessions[(daysAgo + index) % sessions.length]!;
        // The uses of a day lie three hours apart from midnight UTC, so some of today's may be
        // ahead of the clock; the last filter drops those.
        return {
          ...use,
          ...(use.source === 'assistant' ? { sessionId: '' } : chat),
          atMs: (today - daysAgo) * DAY_MS + index * 3 * HOUR_MS,
          inputTokens: tokens,
          outputTokens: Math.floor(tokens / 12),
        };
      }),
    )
    .filter(({ atMs }) => atMs <= state.now());
}
