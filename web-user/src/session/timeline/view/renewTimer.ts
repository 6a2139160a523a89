import { serviceNow } from '@qd/browser/serviceClock.ts';
import { ZhEnError } from '@qd/core/api/errors.ts';
import { isSessionScopedTimer, timerRenewalRequest } from '@qd/core/domain/timers/sessionTimers.ts';
import { sessionTimerTexts } from '@qd/core/domain/timers/sessionTimerTexts.ts';
import type { AppServices } from '#app/appServices.ts';

const MAX_TIMERS = 200;

/** Lets a timer of the session run for longer. */
export async function renewTimer(
  api: AppServices['api'],
  sessionId: string,
  taskId: string,
): Promise<void> {
  const { items } = await api.call('schedule.ListSchedules', {
    session_id: sessionId,
    limit: MAX_TIMERS,
  });
  const timer = items.find((item) => item.task_id === taskId && isSessionScopedTimer(item));
  if (!timer) throw new ZhEnError(sessionTimerTexts.gone);
  await api.call('schedule.UpsertSchedule', timerRenewalRequest(timer, serviceNow()));
}
