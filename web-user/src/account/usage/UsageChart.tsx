import { useState, type KeyboardEvent } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames, Status } from '#kit/ui/index.ts';
import { dayKey, USAGE_RANGES } from './usageDays.ts';
import { usageBars, type UsageBar } from './usageEntries.ts';
import type { UsageFormat, UsageMetric } from './usageFormat.ts';
import { usageTexts as texts } from './usageTexts.ts';
import type { UsageDays } from './useUsageStats.ts';

/** The height of a full bar is 24 steps. */
const STEP_PX = 6;
const STEPS = 24;

export interface UsageChartProps {
  usage: UsageDays | undefined;
  metric: UsageMetric;
  format: UsageFormat;
  /** Why there is nothing to draw. */
  note: string;
}

/** Use over time. One bar after the other can be read, by pointer or keyboard. */
export function UsageChart({ usage, metric, format, note }: UsageChartProps) {
  const t = useT();
  const [hovered, setHovered] = useState<string>();
  const [focused, setFocused] = useState<string>();

  const { range, days } = usage ?? { range: '7', days: [] };
  const { barDays, barText } = USAGE_RANGES[range];
  const bars = usageBars(days, barDays);
  const valueOf = (bar: UsageBar) => (metric === 'tokens' ? bar.tokens : (bar.cost ?? 0));
  const top = niceMax(Math.max(0, ...bars.map(valueOf)));

  const find = (key: string | undefined) => bars.find(({ first }) => dayKey(first) === key);
  const tabStop = find(focused) ?? bars.at(-1);
  const read = find(hovered) ?? tabStop;
  const textOf = (bar: UsageBar) =>
    `${format.period(bar.first, bar.last)} · ${format.full(bar, metric)}`;

  return (
    <div className="us-ch">
      <div className="us-cap">
        <span>{t(metric === 'tokens' ? texts.tokenUsage : texts.costTrend)}</span>
        <span>{t(barText)}</span>
      </div>
      <div className="us-plot">
        <div
          className="us-bars"
          role="group"
          aria-label={t(texts.chartLabel)}
          onKeyDown={moveByKey}
          onPointerLeave={() => setHovered(undefined)}
        >
          {bars.map((bar) => {
            const key = dayKey(bar.first);
            return (
              <button
                key={key}
                type="button"
                aria-label={textOf(bar)}
                className={classNames(bar === read && 'is-read')}
                tabIndex={bar === tabStop ? 0 : -1}
                onPointerEnter={() => setHovered(key)}
                onFocus={() => setFocused(key)}
                onClick={({ currentTarget }) => currentTarget.focus({ preventScroll: true })}
              >
                <i style={{ height: barHeight(valueOf(bar), top) }} />
              </button>
            );
          })}
        </div>
        <div className="us-scale">
          <span>{metric === 'tokens' ? format.compactTokens(top) : format.money(top)}</span>
          <span>0</span>
        </div>
        <div className="us-ax">
          {axisDays(days).map(({ day }) => (
            <span key={dayKey(day)}>{format.shortDay(day)}</span>
          ))}
        </div>
      </div>
      <Status as="div" className="us-ro">
        {read ? textOf(read) : note}
      </Status>
    </div>
  );
}

/** The next number with a single digit before its zeros. */
export function niceMax(value: number): number {
  const atLeast = Math.max(1, value);
  const unit = 10 ** Math.floor(Math.log10(atLeast));
  return Math.ceil(atLeast / unit) * unit;
}

/** In steps, so that small differences don't pretend to mean something. */
export function barHeight(value: number, top: number): number {
  return value === 0 ? 0 : Math.max(1, Math.round((value / top) * STEPS)) * STEP_PX;
}

/** The first, the middle and the last one, each once. */
function axisDays<Day>(days: readonly Day[]): Day[] {
  const places = new Set([0, Math.floor((days.length - 1) / 2), days.length - 1]);
  return days.filter((_, index) => places.has(index));
}

function moveByKey(event: KeyboardEvent<HTMLElement>): void {
  const bars = [...event.currentTarget.querySelectorAll('button')];
  const current = bars.findIndex((bar) => bar === event.target);
  const places: Record<string, number> = {
    ArrowLeft: Math.max(current - 1, 0),
    ArrowRight: Math.min(current + 1, bars.length - 1),
    Home: 0,
    End: bars.length - 1,
  };
  const next = bars[places[event.key] ?? -1];
  if (!next) return;
  event.preventDefault();
  next.focus({ preventScroll: true });
}
