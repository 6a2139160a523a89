import type { ScheduleSpec } from '@qd/contracts/schedule.ts';
import type { TextPair } from '@qd/core/text.ts';
import { translate } from '#kit/text/language.ts';
import { scheduleTexts as texts } from './scheduleTexts.ts';

export type NotifyMode = 'all' | 'failed' | 'off';
export type SessionMode = NonNullable<ScheduleSpec['session_mode']>;
type NotifyOn = NonNullable<ScheduleSpec['notify_on']>;

export const NOTIFY_OPTIONS: Readonly<Record<NotifyMode, { label: TextPair; notifyOn: NotifyOn }>> =
  {
    all: { label: texts.notifyAll, notifyOn: ['completed', 'failed'] },
    failed: { label: texts.notifyFailed, notifyOn: ['failed'] },
    off: { label: texts.notifyOff, notifyOn: [] },
  };

export function notifyModeOf(notifyOn: NotifyOn | undefined): NotifyMode {
  if (notifyOn?.includes('completed')) return 'all';
  return notifyOn?.includes('failed') ? 'failed' : 'off';
}

export function notifyModeLabel(notifyOn: NotifyOn | undefined): string {
  return translate(NOTIFY_OPTIONS[notifyModeOf(notifyOn)].label);
}

const SESSION_MODE_LABELS: Readonly<Record<SessionMode, TextPair>> = {
  new_each_run: texts.newEachRun,
  continue: texts.continueOne,
};

export function sessionModeLabel(mode: SessionMode = 'new_each_run'): string {
  return translate(SESSION_MODE_LABELS[mode]);
}
