const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
/** Long enough for a rule that names the 29th of February. */
const SEARCH_MS = 8 * 366 * DAY_MS;

/** Minute, hour, day of the month, month, day of the week (0 and 7 are Sunday). */
const RANGES = [
  [0, 59],
  [0, 23],
  [1, 31],
  [1, 12],
  [0, 7],
] as const;

/** A rule of five fields: for each the numbers that fit, or `undefined` for all. */
export type CronRule = readonly (ReadonlySet<number> | undefined)[];

/** `undefined` when the text is no valid rule. Names of months and days are not known. */
export function parseCron(text: string): CronRule | undefined {
  const fields = text.trim().split(/\s+/);
  const sets = RANGES.map(([min, max], index) => parseField(fields[index] ?? '', min, max));
  return fields.length === RANGES.length && sets.every((set) => set !== null) ? sets : undefined;
}

/** `null` marks an invalid field. */
function parseField(field: string, min: number, max: number): Set<number> | undefined | null {
  if (field === '*') return undefined;
  const numbers = new Set<number>();
  for (const part of field.split(',')) {
    const match = /^(?:\*|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/.exec(part);
    if (!match) return null;
    const [, from, to, step] = match;
    const first = Number(from ?? min);
    // "5/10" runs on to the end, "5" alone does not.
    const last = Number(to ?? (from === undefined || step ? max : from));
    if (first < min || last > max || first > last || step === '0') return null;
    for (let number = first; number <= last; number += Number(step ?? 1)) {
      numbers.add(max === 7 ? number % 7 : number);
    }
  }
  return numbers;
}

/**
 * When the rule is next due. One with fixed hours goes by the clock on the wall, once a day also when
 * the clocks change: an hour that comes twice counts the first time, and a time that is skipped is due
 * right after the gap. Any other rule goes on in even steps.
 */
export function nextCronTime(
  rule: CronRule,
  timeZone: string,
  afterMs: number,
): number | undefined {
  const clock = wallClock(timeZone);
  const hours = rule[1];
  return hours && hours.size < 24
    ? nextOnWall(rule, hours, clock, afterMs)
    : nextInSteps(rule, clock, afterMs);
}

function nextInSteps(rule: CronRule, clock: Clock, afterMs: number): number | undefined {
  let atMs = Math.floor(afterMs / MINUTE_MS + 1) * MINUTE_MS;
  while (atMs < afterMs + SEARCH_MS) {
    const wall = new Date(clock(atMs));
    if (!fitsDay(rule, wall)) {
      // Up to the day's last hour: days have 23 to 25 hours, so no jump may pass midnight.
      atMs += Math.max(1, 23 - wall.getUTCHours()) * HOUR_MS - wall.getUTCMinutes() * MINUTE_MS;
    } else if (fits(rule[0], wall.getUTCMinutes())) {
      return atMs;
    } else {
      atMs += MINUTE_MS;
    }
  }
  return undefined;
}

function nextOnWall(
  rule: CronRule,
  hours: ReadonlySet<number>,
  clock: Clock,
  afterMs: number,
): number | undefined {
  const minutes = [...(rule[0] ?? Array(60).keys())].toSorted((a, b) => a - b);
  const times = [...hours]
    .toSorted((a, b) => a - b)
    .flatMap((hour) => minutes.map((minute) => hour * HOUR_MS + minute * MINUTE_MS));
  const today = Math.floor(clock(afterMs) / DAY_MS) * DAY_MS;

  for (let day = today; day < today + SEARCH_MS; day += DAY_MS) {
    if (!fitsDay(rule, new Date(day))) continue;
    for (const time of times) {
      const atMs = instantOf(day + time, clock);
      if (atMs > afterMs) return atMs;
    }
  }
  return undefined;
}

/** The first instant at which the clocks show this time; where they skip it, the end of the gap. */
function instantOf(wallMs: number, clock: Clock): number {
  // By the clocks of the day before, and of the day after.
  const guesses = [wallMs - DAY_MS, wallMs + DAY_MS].map((atMs) => wallMs - (clock(atMs) - atMs));
  const exact = guesses.filter((atMs) => clock(atMs) === wallMs);
  if (exact.length > 0) return Math.min(...exact);

  let early = Math.min(...guesses);
  let late = Math.max(...guesses);
  while (late - early > MINUTE_MS) {
    const middle = early + Math.floor((late - early) / MINUTE_MS / 2) * MINUTE_MS;
    if (clock(middle) > wallMs) late = middle;
    else early = middle;
  }
  return late;
}

function fitsDay([, , days, months, weekdays]: CronRule, wall: Date): boolean {
  const day = wall.getUTCDate();
  const weekday = wall.getUTCDay();
  if (!fits(months, wall.getUTCMonth() + 1)) return false;
  // As in every cron: with both kinds of day given, either may fit.
  if (days && weekdays) return days.has(day) || weekdays.has(weekday);
  return fits(days, day) && fits(weekdays, weekday);
}

function fits(numbers: ReadonlySet<number> | undefined, number: number): boolean {
  return numbers?.has(number) ?? true;
}

/** What the clocks of a zone show at an instant, as if they showed UTC. */
type Clock = (atMs: number) => number;

/** Fails with a `RangeError` for an unknown zone. */
function wallClock(timeZone: string): Clock {
  const format = new Intl.DateTimeFormat('en-US', {
    timeZone,
    hourCycle: 'h23',
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: 'numeric',
    minute: 'numeric',
  });
  return (atMs) => {
    const parts = new Map(
      format.formatToParts(atMs).map(({ type, value }) => [type, Number(value)]),
    );
    const [year = 0, month = 0, day = 0, hour = 0, minute = 0] = (
      ['year', 'month', 'day', 'hour', 'minute'] as const
    ).map((name) => parts.get(name));
    return Date.UTC(year, month - 1, day, hour, minute);
  };
}
