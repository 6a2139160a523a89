import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { formatPair } from '@qd/core/text.ts';
import { useT } from '#kit/text/useT.ts';
import {
  HALF_HOUR_SLOTS,
  intervalChoices,
  intervalLabel,
  kindText,
  minIntervalMinutes,
  parseRepeatRule,
  weekdayName,
  type Repeat,
  type RepeatRule,
  type TaskKind,
} from '../repeatRule.ts';
import { scheduleTexts as texts } from '../scheduleTexts.ts';
import { upcomingDateOptions } from '../scheduleTimes.ts';
import { SelectRow } from './FormRow.tsx';

/** The week as people plan it. */
const WEEKDAYS = ['1', '2', '3', '4', '5', '6', '0'];

export interface RepeatRowsProps {
  rule: RepeatRule;
  /** The task as it is stored. */
  stored: ScheduleTask | undefined;
  kind: TaskKind;
  zone: string;
  onChange: (rule: RepeatRule) => void;
}

/** When the task runs. */
export function RepeatRows({ rule, stored, kind, zone, onChange }: RepeatRowsProps) {
  const t = useT();
  const { repeat, date, time, weekday, minutes } = rule;
  const cron = stored?.cron;
  const isUnusual = cron !== undefined && parseRepeatRule(cron).repeat === 'existing';
  const repeats: [Repeat, string][] = [
    ['once', t(texts.once)],
    ['daily', t(texts.daily)],
    ['weekdays', t(texts.weekdays)],
    ['weekly', t(texts.weekly)],
    ['interval', t(texts.interval)],
  ];
  if (isUnusual) repeats.push(['existing', t(texts.keepPlan, { cron })]);

  function chooseRepeat(chosen: Repeat): void {
    const [today = ['', '']] = upcomingDateOptions(zone);
    onChange({ ...rule, repeat: chosen, ...(chosen === 'once' && !date && { date: today[0] }) });
  }

  return (
    <>
      <SelectRow label={t(texts.repeat)} value={repeat} options={repeats} onChange={chooseRepeat} />
      {repeat === 'weekly' && (
        <SelectRow
          label={t(texts.weekday)}
          value={weekday}
          options={WEEKDAYS.map((day) => [day, weekdayName(day)])}
          onChange={(day) => onChange({ ...rule, weekday: day })}
        />
      )}
      {repeat === 'once' && (
        <SelectRow
          label={t(texts.date)}
          value={date}
          options={upcomingDateOptions(zone, date)}
          onChange={(day) => onChange({ ...rule, date: day })}
        />
      )}
      {repeat === 'interval' && (
        <>
          <SelectRow
            label={t(texts.runEvery)}
            value={String(minutes)}
            options={intervalChoices(kind).map((step) => [String(step), intervalLabel(step)])}
            onChange={(step) => onChange({ ...rule, minutes: Number(step) })}
          />
          <small className="sched-note">
            {t(
              formatPair(texts.intervalNote, { kind: kindText(kind), n: minIntervalMinutes(kind) }),
            )}
          </small>
        </>
      )}
      {repeat !== 'existing' && repeat !== 'interval' && (
        <SelectRow
          label={t(texts.time)}
          value={time}
          options={[...new Set([...HALF_HOUR_SLOTS, time])].toSorted().map((slot) => [slot, slot])}
          onChange={(slot) => onChange({ ...rule, time: slot })}
        />
      )}
    </>
  );
}
