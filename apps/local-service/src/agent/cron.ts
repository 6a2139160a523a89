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
    if (!fitsHour(rule, wall)) atMs += (60 - wall.minute) * MINUTE_MS;
    else if (rule[0]?.has(wall.minute) ?? true) return atMs;
    else atMs += MINUTE_MS;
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

function fitsHour([, hours, days, months, weekdays]: CronRule, wall: WallTime): boolean {
  if (!(hours?.has(wall.hour) ?? true) || !(months?.has(wall.month) ?? true)) return false;
  // As in every cron: with both kinds of day given, either may fit.
  if (days && weekdays) return days.has(wall.day) || weekdays.has(wall.weekday);
  return (days?.has(wall.day) ?? true) && (weekdays?.has(wall.weekday) ?? true);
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
