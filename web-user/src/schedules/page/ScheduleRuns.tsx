import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { useEffect } from 'react';
import { Link } from 'react-router';
import { uiErrorText } from '#app/services/errorText.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import {
  classNames,
  ErrorBanner,
  Icon,
  LoadingIndicator,
  Spinner,
  useLatest,
} from '#kit/ui/index.ts';
import { isRunActive, runStatusText, withRunError } from '../runs.ts';
import { formatRunTime } from '../scheduleTimes.ts';
import { scheduleTexts as texts } from '../scheduleTexts.ts';
import { useRunErrors } from './runErrors.ts';
import { useRefresh } from './useRefresh.ts';

const RELOAD_MS = 5_000;
const MAX_SHOWN_RUNS = 50;
const NO_RUNS: readonly ScheduleRun[] = [];

export interface ScheduleRunsProps {
  call: ApiClient['call'];
  task: ScheduleTask;
  /** Hears of the newest run whenever that has changed. */
  onLatest: (run: ScheduleRun) => void;
}

/** How the runs of one task went. Each leads to its chat. */
export function ScheduleRuns({ call, task, onLatest }: ScheduleRunsProps) {
  const t = useT();
  const { task_id, last_run } = task;
  const { data, error, loading, reload } = useAsyncData(
    async () => (await call('schedule.ListRuns', { task_id })).items ?? NO_RUNS,
    [call, task_id],
    [last_run?.run_id, last_run?.status],
  );
  useRefresh(reload, RELOAD_MS, !loading);

  const runs = data ?? NO_RUNS;
  const errors = useRunErrors(call, task, runs);
  const shown = runs.slice(0, MAX_SHOWN_RUNS).map((run) => withRunError(run, errors[run.run_id]));
  const [newest] = shown;
  const latestListener = useLatest(() => newest && onLatest(newest));
  useEffect(
    () => latestListener.current(),
    [latestListener, newest?.run_id, newest?.status, newest?.reason],
  );

  return (
    <section aria-label={t(texts.runs)}>
      <h3>{t(texts.runs)}</h3>
      <ErrorBanner error={error} format={uiErrorText} onRetry={() => void reload()} />
      {!data && loading && <LoadingIndicator label={t(texts.runsLoading)} />}
      {data?.length === 0 && <p className="sched-none">{t(texts.noRuns)}</p>}
      {shown.map((run) => (
        <RunRow key={run.run_id} run={run} timezone={task.timezone} />
      ))}
    </section>
  );
}

interface RunRowProps {
  run: ScheduleRun;
  timezone: string;
}

function RunRow({ run, timezone }: RunRowProps) {
  const { session_id: sessionId, status } = run;
  const className = classNames('sched-run', `is-${status}`);
  const content = (
    <>
      <RunIcon run={run} />
      <b>{formatRunTime(run.created_at, timezone)}</b>
      <span className="cut">{runStatusText(run)}</span>
      {sessionId && <Icon name="chev-right" size={14} />}
    </>
  );
  if (!sessionId) return <div className={className}>{content}</div>;
  return (
    <Link className={className} to={`/sessions/${encodeURIComponent(sessionId)}`}>
      {content}
    </Link>
  );
}

function RunIcon({ run }: { run: ScheduleRun }) {
  if (isRunActive(run)) return <Spinner size={16} />;
  switch (run.status) {
    case 'failed':
      return <Icon name="warn" size={16} />;
    case 'skipped':
    case 'cancelled':
      return <Icon name="stopc" size={16} />;
    default:
      return <Icon name="check" size={16} />;
  }
}
