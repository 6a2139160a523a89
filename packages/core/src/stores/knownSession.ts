import type { Session } from '@qd/contracts/session.ts';
import { deepEqual } from '../deepEqual.ts';

/**
 * What is known of one session.
 *
 *   shown = record + news + wishes
 *
 * A chat that was renamed here, for instance, shows its new title at once, by a wish. That goes when the
 * service has told the same.
 *
 * The service tells some changes by the changed fields alone. They join the record when nothing before
 * them was missed. Until that is certain they stand above it, and the session is in doubt.
 */
export interface KnownSession {
  /** As the service has told it in full. */
  readonly record: Session;
  /** What it has told since, in order, while something between may be missing. */
  readonly news: readonly SessionNews[];
  readonly wishes: readonly SessionWish[];
}

/** Changed fields, or a state alone, which has no revision. */
export type SessionNews = Partial<Session>;

/** What the user has changed here. One that failed may have reached the service all the same. */
export interface SessionWish {
  readonly change: Partial<Session>;
  readonly state: 'asked' | 'done' | 'failed';
}

export function knownFrom(record: Session): KnownSession {
  return { record, news: [], wishes: [] };
}

export function shownSession({ record, news, wishes }: KnownSession): Session {
  if (news.length + wishes.length === 0) return record;
  const wanted = wishes.filter(({ state }) => state !== 'failed').map(({ change }) => change);
  return Object.assign({}, record, ...news, ...wanted) as Session;
}

/** Only the service can tell what is true: something was missed, or a change may or may not be made. */
export function isInDoubt({ news, wishes }: KnownSession): boolean {
  return news.length > 0 || (wishes.length > 0 && wishes.every(({ state }) => state !== 'asked'));
}

/** After a whole record that was asked for at any time: changes that it can't know stay above it. */
export function withRecord(known: KnownSession | undefined, record: Session): KnownSession {
  if (!known) return knownFrom(record);
  if (isStaleSessionRecord(known.record, record)) return known;
  const { revision = 0 } = record;
  const lastTold = known.news.findLastIndex((news) => (news.revision ?? Infinity) <= revision);
  return settled({ ...known, record, news: known.news.slice(lastTold + 1) });
}

/** After a change that the service has told by itself, as it tells one after the other. */
export function withNews(
  known: KnownSession | undefined,
  news: SessionNews,
): KnownSession | undefined {
  const isWhole = isWholeRecord(news);
  if (!known) return isWhole ? knownFrom(news) : undefined;
  if (isStaleSessionRecord(known.record, news)) return known;
  if (isWhole) return settled({ ...known, record: news, news: [] });
  const told = shownSession({ ...known, wishes: [] });
  return says(told, news) ? known : settled({ ...known, news: [...known.news, news] });
}

/** After the answer to a question. `asked` is what was known when the service got it. */
export function withAnswer(
  known: KnownSession | undefined,
  asked: KnownSession | undefined,
  record: Session,
): KnownSession {
  const next = withRecord(known, record);
  if (!asked) return next;
  return settled({
    ...next,
    news: next.news.filter((news) => !asked.news.includes(news)),
    wishes: next.wishes.filter((wish) => wish.state === 'asked' || !asked.wishes.includes(wish)),
  });
}

/** As after a change that failed. */
export function withDoubt(known: KnownSession): KnownSession {
  return isInDoubt(known) ? known : withWish(known, { change: {}, state: 'failed' });
}

export function withWish(known: KnownSession, wish: SessionWish): KnownSession {
  return { ...known, wishes: [...known.wishes, wish] };
}

export function withWishAnswered(
  known: KnownSession,
  answered: SessionWish,
  isDone: boolean,
): KnownSession {
  const wish: SessionWish = { ...answered, state: isDone ? 'done' : 'failed' };
  return settled({
    ...known,
    wishes: known.wishes.map((other) => (other === answered ? wish : other)),
  });
}

function isWholeRecord(news: SessionNews): news is Session {
  return news.standalone === true || Boolean(news.project_id);
}

/** Whether the incoming record is no newer than the held one. */
export function isStaleSessionRecord(
  held: Session | undefined,
  incoming: Partial<Session>,
): boolean {
  if (!held) return false;
  if (typeof held.revision === 'number' && typeof incoming.revision === 'number') {
    return incoming.revision <= held.revision;
  }
  const steps = [
    signOfChange(held.control_epoch, incoming.control_epoch),
    signOfChange(held.last_seq, incoming.last_seq),
  ];
  // A new epoch may begin with a lower seq.
  if (steps.includes(1)) return false;
  if (steps.includes(-1)) return true;
  return Date.parse(incoming.updated_at ?? '') < Date.parse(held.updated_at ?? '');
}

function signOfChange(held: number | undefined, incoming: number | undefined): number {
  if (typeof held !== 'number' || typeof incoming !== 'number') return 0;
  return Math.sign(incoming - held);
}

/** Takes into the record what follows on it, and drops the user's changes that it tells by now. */
function settled(known: KnownSession): KnownSession {
  const { record, news, wishes } = known;
  const [next, ...later] = news;
  const isNext = record.revision === undefined || next?.revision === record.revision + 1;
  if (next && isNext) return settled({ ...known, record: { ...record, ...next }, news: later });

  const told = shownSession({ ...known, wishes: [] });
  const isDone = wishes.every(({ state }) => state === 'done');
  return isDone && says(told, shownSession(known)) ? { ...known, wishes: [] } : known;
}

function says(session: Session, fields: Partial<Session>): boolean {
  return Object.entries(fields).every(([name, value]) =>
    deepEqual(session[name as keyof Session], value),
  );
}
