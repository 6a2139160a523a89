import {
  greetingCategory,
  GREETINGS,
  type GreetingCategory,
  type GreetingId,
} from './greetings.ts';

// Which greeting fits: by what waits for the user, how long they were away, and the time of day.

const MINUTE_MS = 60_000;
/** Whoever comes back after so long is greeted anew. */
export const RETURN_MS = 30 * MINUTE_MS;
const AWAY_MS = 7 * 24 * 60 * MINUTE_MS;

/** So many greetings aren't shown again at once. */
export const RECENT_GREETINGS_MAX = 5;

/** How often the greeting is about the occasion, if there is one. */
const OCCASION_CHANCE = 0.7;

/** What a greeting needs to know of a chat in the chosen project. */
export interface GreetingTask {
  status?: 'wait' | 'run' | 'done' | 'stop';
  seen: boolean;
  /** Epoch milliseconds. */
  completedAt?: number;
}

export interface GreetingOccasion {
  /** Epoch milliseconds. */
  now: number;
  lastActive: number | null;
  hasHistory: boolean;
  projectId: string | null;
  /** Of the project. */
  tasks: readonly GreetingTask[];
}

export interface GreetingCategories {
  primary?: GreetingCategory;
  secondary: readonly GreetingCategory[];
}

export function classifyGreeting(occasion: GreetingOccasion): GreetingCategories {
  const { now, lastActive } = occasion;
  const awayMs = lastActive === null ? undefined : now - lastActive;
  const primary = primaryCategory(occasion, awayMs);
  const timeOfDay = dayPart(new Date(now).getHours());
  const isBack =
    primary !== 'first' && awayMs !== undefined && awayMs >= RETURN_MS && awayMs < AWAY_MS;
  return {
    primary,
    secondary: [
      'general',
      ...(timeOfDay ? [timeOfDay] : []),
      ...(isBack ? ['return' as const] : []),
    ],
  };
}

function primaryCategory(
  { lastActive, hasHistory, projectId, tasks }: GreetingOccasion,
  awayMs: number | undefined,
): GreetingCategory | undefined {
  const isNewResult = ({ status, seen, completedAt }: GreetingTask) =>
    status === 'done' && !seen && lastActive !== null && (completedAt ?? 0) > lastActive;

  if (lastActive === null && !hasHistory) return 'first';
  if (tasks.some(({ status }) => status === 'wait')) return 'pending';
  if (tasks.some(isNewResult)) return 'ready';
  if (awayMs !== undefined && awayMs >= AWAY_MS) return 'away';
  if (tasks.some(({ status }) => status === 'done' || status === 'stop')) return 'resume';
  return projectId === null ? undefined : 'project';
}

/** Nobody is wished a good night. */
function dayPart(hour: number): GreetingCategory | undefined {
  if (hour >= 5 && hour <= 11) return 'morning';
  if (hour >= 12 && hour <= 17) return 'afternoon';
  return hour >= 18 && hour <= 22 ? 'evening' : undefined;
}

const GREETING_IDS = Object.keys(GREETINGS) as GreetingId[];

export function isGreetingId(value: unknown): value is GreetingId {
  return typeof value === 'string' && Object.hasOwn(GREETINGS, value);
}

/** Takes one that wasn't shown lately, if there is any. `recent` has the oldest first. */
export function pickGreeting(
  { primary, secondary }: GreetingCategories,
  recent: readonly GreetingId[],
  random: () => number,
): GreetingId {
  const fitting = GREETING_IDS.filter((id) => {
    const category = greetingCategory(id);
    return category === primary || secondary.includes(category);
  });
  const isPrimary = (id: GreetingId) => greetingCategory(id) === primary;
  const candidates = withoutRecent(fitting, recent.slice(-RECENT_GREETINGS_MAX));
  const { occasion = [], others = [] } = Object.groupBy(candidates, (id) =>
    isPrimary(id) ? 'occasion' : 'others',
  );

  const takesOccasion = occasion.length > 0 && (others.length === 0 || random() < OCCASION_CHANCE);
  const pool = takesOccasion ? occasion : others;
  return pool[Math.min(Math.floor(random() * pool.length), pool.length - 1)]!;
}

/** The oldest may come again first. */
function withoutRecent(ids: readonly GreetingId[], recent: readonly GreetingId[]): GreetingId[] {
  const fresh = ids.filter((id) => !recent.includes(id));
  return fresh.length > 0 ? fresh : withoutRecent(ids, recent.slice(1));
}
