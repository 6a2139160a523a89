import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import {
  buildTimerCreateRequest,
  isSessionScopedTimer,
  SESSION_TIMER_ID_PREFIX,
  sessionTimerState,
  timerRenewalRequest,
  type NewTimerForm,
} from '@qd/core/domain/timers/sessionTimers.ts';
import { sessionTimerPanelTexts as texts } from '@qd/core/domain/timers/sessionTimerTexts.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import { createStore } from '@qd/core/stores/store.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { joinUndos } from '@qd/core/undos.ts';
import type { AppServices } from '#app/appServices.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { onReconnect } from '#app/services/onReconnect.ts';
import { createReader } from '#app/services/reader.ts';
import type { Form } from '#app/typed/index.ts';
import { currentLang, translate } from '#kit/text/language.ts';
import { deviceTimeZone } from '../zones.ts';

const MAX_TIMERS = 200;

/** How an action went, in words. */
export interface TimerActionResult {
  ok: boolean;
  text: string;
}

type TimerAction = (task: ScheduleTask) => Promise<TimerActionResult>;

/** None of them ever rejects. */
export interface TimerActions {
  run: TimerAction;
  toggle: TimerAction;
  renew: TimerAction;
  remove: TimerAction;
  create: (
    timer: NewTimerForm,
    addOnce: Form<NewTimerForm>['addOnce'],
  ) => Promise<TimerActionResult>;
}

export interface TimerList {
  readonly data: readonly ScheduleTask[] | undefined;
  /** Why the latest load failed. The data of an earlier one stays. */
  readonly error: unknown;
  readonly loading: boolean;
}

/** The timers of a chat and what can be done with them. The chat itself tells that they have changed. */
export function createSessionTimers(
  { api: { call }, realtime, stores }: Pick<AppServices, 'api' | 'realtime' | 'stores'>,
  sessionId: string,
) {
  const list = createStore<TimerList>({ data: undefined, error: undefined, loading: true });
  const reader = createReader({
    async read() {
      const request = { session_id: sessionId, limit: MAX_TIMERS };
      const { items } = await call('schedule.ListSchedules', request);
      return items.filter(isSessionScopedTimer);
    },
    take: (data) => list.setState({ data, error: undefined, loading: false }),
    fail: (error) => list.setState({ error, loading: false }),
  });

  function reload(): Promise<void> {
    list.setState({ loading: true });
    return reader.read();
  }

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

  const actions: TimerActions = {
    run: ({ task_id }) =>
      perform({ label: texts.runNow, done: texts.done.run }, () =>
        call('schedule.RunNow', { task_id }),
      ),

    async toggle(task) {
      const { task_id, enabled } = task;
      if (!enabled && sessionTimerState(task, serviceNow()) === 'expired') {
        return { ok: false, text: translate(texts.renewFirst) };
      }
      const words = enabled
        ? { label: texts.disable, done: texts.done.toggleOff }
        : { label: texts.enable, done: texts.done.toggleOn };
      return perform(words, () => call('schedule.Toggle', { task_id, enabled: !enabled }));
    },

    renew: (task) =>
      perform({ label: texts.renew, done: texts.done.renew }, () =>
        call('schedule.UpsertSchedule', timerRenewalRequest(task, serviceNow())),
      ),

    remove: ({ task_id }) =>
      perform({ label: texts.remove, done: texts.done.remove }, () =>
        call('schedule.DeleteSchedule', { task_id }),
      ),

    create: (form, addOnce) =>
      perform({ label: texts.create, done: texts.done.create }, async () => {
        const zone = deviceTimeZone() ?? 'UTC';
        const request = buildTimerCreateRequest(sessionId, form, zone, currentLang());
        await addOnce((options) => call('schedule.UpsertSchedule', request, options));
      }),
  };

  /** Follows the timers from now on. Returns the end. */
  function open(): () => void {
    const rowsIn = selectRows(sessionId);
    let last = lastTimerRow(rowsIn(stores.rows.getState()));
    void reload();
    return joinUndos([
      reader.stop,
      // The store changes far more often than these rows: with other chats, and as the user scrolls.
      stores.rows.subscribe((now, before) => {
        const rows = rowsIn(now);
        if (rows === rowsIn(before)) return;
        const lastBefore = last;
        last = lastTimerRow(rows);
        if (last !== lastBefore) void reload();
      }),
      // Without the list nothing shows that there are timers.
      onReconnect(realtime, () => void reload()),
    ]);
  }

  return { list, reload, actions, open };
}

/**
 * Another one means that a timer has changed or fired. Their number says less: a changed message takes along
 * the rows below it.
 */
function lastTimerRow(rows: readonly TimelineRow[]): string | undefined {
  return rows.findLast((row) =>
    row.kind === 'status'
      ? row.timer !== undefined
      : row.kind === 'user' && row.clientMsgId?.startsWith(SESSION_TIMER_ID_PREFIX) === true,
  )?.key;
}
