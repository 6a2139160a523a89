import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import {
  busyPolicyLabel,
  formatTimerTime,
  isOneShotTimer,
  sessionTimerState,
  timerOnBusy,
} from '@qd/core/domain/timers/sessionTimers.ts';
import { sessionTimerPanelTexts as texts } from '@qd/core/domain/timers/sessionTimerTexts.ts';
import { currentLang } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Badge, classNames, disabledClickProps, Spinner } from '#kit/ui/index.ts';
import { describeSchedule } from '../scheduleTimes.ts';

export type TimerActionName = 'run' | 'toggle' | 'renew' | 'remove';

const STATE_CHIPS = {
  expired: { tone: 'warning', text: texts.stateExpired },
  expiring: { tone: 'warning', text: texts.stateExpiring },
  off: { tone: 'neutral', text: texts.stateOff },
  active: undefined,
} as const;

export interface SessionTimerItemProps {
  task: ScheduleTask;
  /** Its own action is going on. */
  isWorking: boolean;
  /** So is any. */
  isBusy: boolean;
  onAct: (action: TimerActionName) => void;
}

export function SessionTimerItem({ task, isWorking, isBusy, onAct }: SessionTimerItemProps) {
  const t = useT();
  const { name, enabled, spec, cron, timezone, next_run_at, expires_at } = task;
  const isOnce = isOneShotTimer(task);
  const chip = STATE_CHIPS[sessionTimerState(task, serviceNow())];
  const time = (at: string | undefined) => formatTimerTime(at, currentLang());
  const press = (action: TimerActionName, isOff = false) => ({
    type: 'button' as const,
    ...disabledClickProps<HTMLButtonElement>(isBusy || isOff, () => onAct(action)),
  });

  return (
    <li className={classNames('timers-item', !enabled && 'is-off')}>
      <div className="timers-name">
        <b title={spec.prompt}>
          <AnyText>{name}</AnyText>
        </b>
        {chip && <Badge tone={chip.tone}>{t(chip.text)}</Badge>}
        {isWorking && <Spinner size={12} />}
      </div>
      <dl>
        <dt>{t(texts.next)}</dt>
        <dd>{time(enabled ? next_run_at : undefined)}</dd>
        <dt>{t(texts.plan)}</dt>
        <dd>
          {isOnce
            ? t(texts.once)
            : `${t(texts.periodic)} · ${describeSchedule({ cron, timezone })}`}
        </dd>
        <dt>{t(texts.expires)}</dt>
        <dd>{time(expires_at)}</dd>
        <dt>{t(texts.onBusy)}</dt>
        <dd>{t(busyPolicyLabel(timerOnBusy(task)))}</dd>
      </dl>
      <div className="timers-acts">
        <button {...press('run', !enabled)}>{t(texts.runNow)}</button>
        <button {...press('toggle')}>{t(enabled ? texts.disable : texts.enable)}</button>
        {!isOnce && <button {...press('renew')}>{t(texts.renew)}</button>}
        <button {...press('remove')} className="is-danger">
          {t(texts.remove)}
        </button>
      </div>
    </li>
  );
}
