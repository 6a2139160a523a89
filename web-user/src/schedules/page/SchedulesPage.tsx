import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import { timerRenewalRequest } from '@qd/core/domain/timers/sessionTimers.ts';
import { useCallback, useEffect, useRef, useState, type RefObject } from 'react';
import { useTextAsLeft } from '#app/asLeft.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  classNames,
  closeByEscape,
  ErrorBanner,
  Icon,
  isFocusLost,
  LoadingIndicator,
  useWideLayout,
} from '#kit/ui/index.ts';
import type { ScheduleFormDraft } from '../form/index.ts';
import { isRunActive, pickLatestRun } from '../runs.ts';
import { scheduleTexts as texts } from '../scheduleTexts.ts';
import { createdToastText, toggledToastText } from '../taskTexts.ts';
import { isExpiredTimer, skipsServerCheck } from '../timerTexts.ts';
import { PageSheet, type SheetState } from './PageSheet.tsx';
import './schedules.css';
import { ScheduleDetail } from './ScheduleDetail.tsx';
import { ScheduleList } from './ScheduleList.tsx';
import { ScheduleRuns } from './ScheduleRuns.tsx';
import type { SchedulesHost } from './SchedulesRoute.tsx';
import { runObstacle } from './taskState.ts';
import { useAddress } from './useAddress.ts';
import { useRefresh } from './useRefresh.ts';
import { useScheduleList } from './useScheduleList.ts';
import { useTaskActions } from './useTaskActions.ts';

const REFRESH_MS = 15_000;
/** How often what is told of times is drawn anew. */
const MINUTE_MS = 60_000;
const thisMinute = () => Math.floor(serviceNow() / MINUTE_MS);

/** All that runs by itself: what comes next, what it did, and what can be done with it. */
export function SchedulesPage({ host }: { host: SchedulesHost }) {
  const { Head, call, projects, toast } = host;
  const t = useT();
  const isNarrow = !useWideLayout();
  const { tasks, error, isFirstLoad, reload, put, retry } = useScheduleList(host);
  const [minute, setMinute] = useState(thisMinute);
  useRefresh(() => setMinute(thisMinute()), MINUTE_MS);

  const [selectedId, setSelectedId] = useTextAsLeft();
  const [sheet, setSheet] = useState<SheetState>();
  const [refusal, setRefusal] = useState('');
  const [reported, setReported] = useState<Readonly<Record<string, ScheduleRun>>>({});
  const { doing, act, perform } = useTaskActions({ toast, reload, onRefused: setRefusal });

  const selected = tasks.find(({ task_id }) => task_id === selectedId);
  const latest = selected && pickLatestRun(selected.last_run, reported[selected.task_id]);
  const canCreate = !doing && projects.data !== undefined;

  async function refresh(): Promise<void> {
    await Promise.all([reload(), host.subscription.reload(), host.reloadEnv()]);
    setRefusal('');
  }
  // A first list that takes longer than that would be dropped, and begun anew.
  useRefresh(refresh, REFRESH_MS, !doing && !sheet && !isFirstLoad);

  // The list still shows a run that has ended by now, and the next one isn't known.
  const isBehind = isRunActive(selected?.last_run) && !isRunActive(latest);
  useEffect(() => {
    if (isBehind) void reload();
  }, [isBehind, reload]);

  function openNew(draft?: ScheduleFormDraft): void {
    const show = () => setSheet({ kind: 'new', draft });
    const intent = draft && ({ kind: 'schedule.create', draft } as const);
    if (host.requireVm(show, { action: 'schedule', ...(intent && { intent }) })) show();
  }
  useAddress({ canCreate, onSelect: setSelectedId, onCreate: openNew });
  const toggleSelection = useCallback(
    (id: string) => setSelectedId((held) => (held === id ? '' : id)),
    [setSelectedId],
  );

  function obstacleOf(action: 'run' | 'resume', task: ScheduleTask): string {
    const skipsServer = skipsServerCheck(action, task, host.listSessions());
    return runObstacle({ ...host, refusal, skipsServer });
  }

  function runNow(task: ScheduleTask): void {
    const obstacle = obstacleOf('run', task);
    if (obstacle) return toast(obstacle, { error: true });
    const { task_id } = task;
    act('run', async () => {
      put(task_id, { ...task, last_run: await call('schedule.RunNow', { task_id }) });
      return t(texts.runRequested);
    });
  }

  function toggle(task: ScheduleTask): void {
    const { task_id, enabled } = task;
    const obstacle = isExpiredTimer(task) ? t(texts.renewFirst) : obstacleOf('resume', task);
    if (!enabled && obstacle) return toast(obstacle, { error: true });
    act('toggle', async () => {
      const now = await call('schedule.Toggle', { task_id, enabled: !enabled });
      put(task_id, now);
      return toggledToastText(now);
    });
  }

  function renew(task: ScheduleTask): void {
    act('renew', async () => {
      const request = timerRenewalRequest(task, serviceNow());
      put(task.task_id, await call('schedule.UpsertSchedule', request));
      return t(texts.renewed);
    });
  }

  async function remove({ task_id }: ScheduleTask): Promise<void> {
    await perform('delete', async () => {
      await call('schedule.DeleteSchedule', { task_id });
      put(task_id);
      return t(texts.deleted);
    });
    setSelectedId((held) => (held === task_id ? '' : held));
  }

  const closeSheet = () => setSheet(undefined);

  function takeSaved(task: ScheduleTask, isNew: boolean): void {
    put(task.task_id, task);
    setSelectedId(task.task_id);
    toast(isNew ? createdToastText(task) : t(texts.saved));
    closeSheet();
    void reload();
  }

  const isCovered = isNarrow && selected !== undefined;
  useEffect(
    () => (isCovered ? closeByEscape(() => setSelectedId('')) : undefined),
    [isCovered, setSelectedId],
  );

  const list = useRef<HTMLElement>(null);
  const detail = useRef<HTMLElement>(null);
  useFocusInView(isNarrow, selected ? detail : list);

  return (
    <div className="page-main">
      {isCovered ? (
        <Head back={{ label: t(texts.back), onClick: () => setSelectedId('') }} />
      ) : (
        <Head />
      )}
      <div
        className={classNames(
          'sched-board',
          selected && 'has-selection',
          tasks.length === 0 && 'is-empty',
        )}
      >
        <ScheduleList
          ref={list}
          tasks={tasks}
          reported={reported}
          selectedId={selectedId}
          minute={minute}
          canCreate={canCreate}
          onCreate={() => openNew()}
          onSelect={toggleSelection}
          notice={<ErrorBanner error={error} format={uiErrorText} onRetry={retry} />}
        />
        <section ref={detail} className="sched-detail" aria-label={t(texts.detail)} tabIndex={-1}>
          {selected ? (
            <div className="sched-column">
              <ScheduleDetail
                latest={latest}
                doing={doing}
                task={selected}
                projects={projects.data}
                onRun={() => runNow(selected)}
                onRenew={() => renew(selected)}
                onToggle={() => toggle(selected)}
                onEdit={() => setSheet({ kind: 'edit', task: selected })}
                onDelete={() => setSheet({ kind: 'delete', task: selected })}
              />
              <ScheduleRuns
                key={selected.task_id}
                call={call}
                task={selected}
                onLatest={(run) => setReported((held) => ({ ...held, [selected.task_id]: run }))}
              />
            </div>
          ) : isFirstLoad ? (
            <div className="sched-column">
              <LoadingIndicator label={t(texts.loading)} />
            </div>
          ) : (
            <div className="empty">
              <Icon name="sched" size={22} />
              <b>{t(texts.emptyTitle)}</b>
              <span>{t(texts.emptyHint)}</span>
              <Button variant="primary" disabled={!canCreate} onClick={() => openNew()}>
                {t(texts.newTask)}
              </Button>
            </div>
          )}
        </section>
      </div>
      {sheet && (
        <PageSheet
          host={host}
          sheet={sheet}
          disabledReason={runObstacle({ ...host, refusal })}
          onClose={closeSheet}
          onSaved={takeSaved}
          onDelete={remove}
          onNewProject={() => {
            closeSheet();
            host.openNewProject();
          }}
        />
      )}
    </div>
  );
}

/**
 * Takes the focus to the part that the user turns to: a narrow window no longer shows the other one,
 * and what had the focus may have been deleted.
 */
function useFocusInView(isNarrow: boolean, part: RefObject<HTMLElement | null>): void {
  const shown = useRef(part);
  useEffect(() => {
    const isLost = isNarrow || isFocusLost();
    if (shown.current !== part && isLost) part.current?.focus();
    shown.current = part;
  }, [isNarrow, part]);
}
