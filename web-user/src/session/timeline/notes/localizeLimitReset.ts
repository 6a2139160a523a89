import { localeOf } from '@qd/core/language.ts';
import type { Language } from '@qd/core/text.ts';

export interface ResetTimeOptions {
  locale: Language;
  /** That of the user's clock by default. */
  timeZone?: string;
}

const MONTHS = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ');
const DAY_MS = 24 * 60 * 60_000;
const RESET = new RegExp(
  [
    String.raw`\bresets\s+`,
    String.raw`(?:(?<month>[a-z]{3})[a-z]*\.?\s+(?<day>\d{1,2}),?\s+(?:at\s+)?)?`,
    String.raw`(?<hour>\d{1,2})(?::(?<minute>\d{2}))?\s*(?<half>[ap]m)\s*\(UTC\)`,
  ].join(''),
  'gi',
);

/** Tells in the user's own time when a usage limit ends. The service tells it in UTC. */
export function localizeLimitReset(text: string, nowMs: number, options: ResetTimeOptions): string {
  if (!text.includes('UTC') || Number.isNaN(nowMs)) return text;

  return text.replace(RESET, (match: string, ...rest: unknown[]) => {
    const parts = rest.at(-1) as ResetParts;
    const resetMs = parts.month === undefined ? nextTime(parts, nowMs) : nearestDate(parts, nowMs);
    if (resetMs === undefined) return match;
    try {
      return `resets ${format(resetMs, nowMs, parts.month !== undefined, options)}`;
    } catch {
      // A time zone that the browser doesn't know. The service's own words are right as well.
      return match;
    }
  });
}

interface ResetParts {
  month?: string;
  day?: string;
  hour: string;
  minute?: string;
  half: string;
}

/** The time within a day, in milliseconds. */
function timeOfDay({ hour, minute = '0', half }: ResetParts): number | undefined {
  const hours = (Number(hour) % 12) + (half.toLowerCase() === 'pm' ? 12 : 0);
  return Number(minute) > 59 ? undefined : (hours * 60 + Number(minute)) * 60_000;
}

function nextTime(parts: ResetParts, nowMs: number): number | undefined {
  const time = timeOfDay(parts);
  if (time === undefined) return undefined;
  const today = Math.floor(nowMs / DAY_MS) * DAY_MS + time;
  return today < nowMs ? today + DAY_MS : today;
}

/** The date stands without its year. */
function nearestDate(parts: ResetParts, nowMs: number): number | undefined {
  const time = timeOfDay(parts);
  const month = MONTHS.indexOf(parts.month?.toLowerCase() ?? '');
  if (time === undefined || month === -1) return undefined;

  const day = Number(parts.day);
  const year = new Date(nowMs).getUTCFullYear();
  const [nearest] = [year - 1, year, year + 1]
    .map((candidate) => Date.UTC(candidate, month, day) + time)
    // Not every year has a February 29.
    .filter((resetMs) => new Date(resetMs).getUTCDate() === day)
    .toSorted((a, b) => Math.abs(a - nowMs) - Math.abs(b - nowMs));
  return nearest;
}

function format(
  resetMs: number,
  nowMs: number,
  hasDate: boolean,
  { locale, timeZone }: ResetTimeOptions,
): string {
  const day = new Intl.DateTimeFormat('en-US', { dateStyle: 'short', timeZone });
  const isOtherDay = day.format(resetMs) !== day.format(nowMs);
  const time = new Intl.DateTimeFormat(localeOf(locale), {
    ...((hasDate || isOtherDay) && { month: 'short', day: 'numeric' }),
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
    timeZone,
  }).format(resetMs);

  const offset = new Intl.DateTimeFormat('en-US', { timeZoneName: 'shortOffset', timeZone })
    .formatToParts(resetMs)
    .find(({ type }) => type === 'timeZoneName');
  return offset ? `${time} (${offset.value})` : time;
}
