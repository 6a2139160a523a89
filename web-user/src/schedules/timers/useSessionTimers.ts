import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import {
  buildTimerCreateRequest,
  isSessionScopedTimer,
  sessionTimerState,
  timerRenewalRequest,
  type NewTimerForm,
} from '@qd/core/domain/timers/sessionTimers.ts';
import { sessionTimerPanelTexts as texts } from '@qd/core/domain/timers/sessionTimerTexts.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useMemo, useRef } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { onReconnect } from '#app/services/onReconnect.ts';
import { createRequestKeys } from '#app/services/requestKeys.ts';
import { useAsyncData, type AsyncData } from '#app/useAsyncData.ts';
import { currentLang, translate } from '#kit/text/language.ts';
import { deviceTimeZone } from '../zones.ts';

const MAX_TIMERS = 200;

/** How an action went, in words. */
export interface TimerActionResult {
  ok: boolean;
  text: string;
}

type TimerAction = (task: ScheduleTask) => Promise<TimerActionResult>;

/** The timers of a chat and what can be done with them. No action ever rejects. */
export interface SessionTimers {
  sessionId: string;
  list: AsyncData<ScheduleTask[]>;
  run: TimerAction;
  toggle: TimerAction;
  renew: TimerAction;
  remove: TimerAction;
  create: (form: NewTimerForm) => Promise<TimerActionResult>;
}

/** Another `reloadKey` loads the list again. */
export function useSessionTimers(sessionId: string, reloadKey: number): SessionTimers {
  const { api, realtime } = useAppServices();
  const { call } = api;
  const list = useAsyncData(async () => {
    const request = { session_id: sessionId, limit: MAX_TIMERS };
    const { items } = await call('schedule.ListSchedules', request);
    return items.filter(isSessionScopedTimer);
  }, [call, sessionId, reloadKey]);

  const { reload } = list;
  // Without the list nothing shows that there are timers.
  useEffect(() => onReconnect(realtime, () => void reload()), [realtime, reload]);

  const keyFor = useRef(createRequestKeys());
  const actions = useMemo(() => {
    async function perform(
      { label, done }: Record<'label' | 'done', TextPair>,
      request: () => Promise<unknown>,
    ): Promise<TimerActionResult> {
      try {
        await request();
      } catch (error) {
        // It may have been done, and only the answer lost.
        void reload();
        const why = uiErrorText(error);
        return { ok: false, text: translate(texts.failed, { what: translate(label), why }) };
      }
      await reload();
      return { ok: true, text: translate(done) };
    }

    const run: TimerAction = ({ task_id }) =>
      perform({ label: texts.runNow, done: texts.done.run }, () =>
        call('schedule.RunNow', { task_id }),
      );

    const toggle: TimerAction = async (task) => {
      const { task_id, enabled } = task;
      if (!enabled && sessionTimerState(task, serviceNow()) === 'expired') {
        return { ok: false, text: translate(texts.renewFirst) };
      }
      const words = enabled
        ? { label: texts.disable, done: texts.done.toggleOff }
        : { label: texts.enable, done: texts.done.toggleOn };
      return perform(words, () => call('schedule.Toggle', { task_id, enabled: !enabled }));
    };

    const renew: TimerAction = (task) =>
      perform({ label: texts.renew, done: texts.done.renew }, () =>
        call('schedule.UpsertSchedule', timerRenewalRequest(task, serviceNow())),
      );

    const remove: TimerAction = ({ task_id }) =>
      perform({ label: texts.remove, done: texts.done.remove }, () =>
        call('schedule.DeleteSchedule', { task_id }),
      );

    const create = (form: NewTimerForm) =>
      perform({ label: texts.create, done: texts.done.create }, async () => {
        const zone = deviceTimeZone() ?? 'UTC';
        const request = buildTimerCreateRequest(sessionId, form, zone, currentLang());
        const options = { idempotencyKey: keyFor.current(request) };
        await call('schedule.UpsertSchedule', request, options);
        // The same timer may be wanted twice.
        keyFor.current = createRequestKeys();
      });

    return { run, toggle, renew, remove, create };
  }, [call, reload, sessionId]);

  return useMemo(() => ({ sessionId, list, ...actions }), [sessionId, list, actions]);
}
