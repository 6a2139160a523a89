const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
/** Long enough for a rule that names the 29th of February. */
const SEARCH_MS = 8 * 366 * 24 * HOUR_MS;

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

/** The first minute after a time that fits the rule in the zone's own clock. */
export function nextCronTime(
  rule: CronRule,
  timeZone: string,
  afterMs: number,
): number | undefined {
  const clock = wallClock(timeZone);
  let atMs = Math.floor(afterMs / MINUTE_MS + 1) * MINUTE_MS;
  while (atMs < afterMs + SEARCH_MS) {
    const wall = clock(atMs);
    if (!fitsDay(rule, wall)) {
      // Up to the day's last hour: days have 23 to 25 hours, so no jump may pass midnight.
      atMs += Math.max(1, 23 - wall.hour) * HOUR_MS - wall.minute * MINUTE_MS;
    } else if (!fits(rule[1], wall.hour)) {
      atMs += HOUR_MS - wall.minute * MINUTE_MS;
    } else if (fits(rule[0], wall.minute)) {
      return atMs;
    } else {
      atMs += MINUTE_MS;
    }
  }
  return undefined;
}

interface WallTime {
  minute: number;
  hour: number;
  day: number;
  month: number;
  weekday: number;
}

function fitsDay([, , days, months, weekdays]: CronRule, { day, month, weekday }: WallTime) {
  if (!fits(months, month)) return false;
  // As in every cron: with both kinds of day given, either may fit.
  if (days && weekdays) return days.has(day) || weekdays.has(weekday);
  return fits(days, day) && fits(weekdays, weekday);
}

function fits(numbers: ReadonlySet<number> | undefined, number: number): boolean {
  return numbers?.has(number) ?? true;
}

/** Fails with a `RangeError` for an unknown zone. */
function wallClock(timeZone: string): (atMs: number) => WallTime {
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
    const weekday = new Date(Date.UTC(year, month - 1, day)).getUTCDay();
    return { month, day, hour, minute, weekday };
  };
}
