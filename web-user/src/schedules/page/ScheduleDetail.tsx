import type { Project } from '@qd/contracts/project.ts';
import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import { isSessionScopedTimer } from '@qd/core/domain/timers/sessionTimers.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Badge,
  Button,
  disabledClickProps,
  Fact,
  harnessDisplayName,
  IconButton,
} from '#kit/ui/index.ts';
import { effortLevels, isEffortLevel, ModelName } from '#models/model-choice/index.ts';
import { notifyModeLabel, sessionModeLabel } from '../choices.ts';
import { isRunActive } from '../runs.ts';
import { describeSchedule, runTimeInZone } from '../scheduleTimes.ts';
import { scheduleTexts as texts } from '../scheduleTexts.ts';
import { isEndedTask } from '../taskLists.ts';
import { busyPolicyText, isRenewableTimer, timerStopsText } from '../timerTexts.ts';
import { zoneMismatchNotice } from '../zones.ts';
import { BoundSessionLink, ScheduleSourceLink } from './SessionLinks.tsx';
import { hasFailedOften, stateChip } from './taskState.ts';
import type { TaskAction } from './useTaskActions.ts';

export interface ScheduleDetailProps {
  task: ScheduleTask;
  latest: ScheduleRun | undefined;
  /** Absent while they load. */
  projects: readonly Project[] | undefined;
  /** What is being done with it. */
  doing: TaskAction | undefined;
  onRun: () => void;
  onRenew: () => void;
  onToggle: () => void;
  onEdit: () => void;
  onDelete: () => void;
}

/** What a task does, when, and what can be done with it. */
export function ScheduleDetail(props: ScheduleDetailProps) {
  const { task, latest, projects, doing } = props;
  const t = useT();
  const chip = stateChip(task, latest);
  const isEnded = isEndedTask(task);
  const isTimer = isSessionScopedTimer(task);
  const { timezone, next_run_at, run_once_at, kind, spec } = task;
  const mismatch = zoneMismatchNotice(timezone, undefined, next_run_at ?? run_once_at);

  /** A button that keeps its focus, and its colour while something is being done. */
  const press = (action: () => void, isOff = false) => ({
    ...disabledClickProps<HTMLButtonElement>(doing !== undefined || isOff, () => action()),
    'aria-busy': doing !== undefined || undefined,
  });

  return (
    <>
      <header className="sched-head">
        <h2>
          {task.name}
          <Badge tone={chip.tone}>{t(chip.text)}</Badge>
        </h2>
        <div className="sched-acts">
          <Button
            variant="plain"
            busy={doing === 'run'}
            {...press(props.onRun, isRunActive(latest))}
          >
            {t(texts.runNow)}
          </Button>
          {isRenewableTimer(task) && (
            <Button variant="plain" busy={doing === 'renew'} {...press(props.onRenew)}>
              {t(texts.renew)}
            </Button>
          )}
          {!isEnded && (
            <Button variant="plain" busy={doing === 'toggle'} {...press(props.onToggle)}>
              {t(task.enabled ? texts.pause : texts.resume)}
            </Button>
          )}
          {!isTimer && (
            <IconButton
              icon="edit"
              label={t(texts.editTitle)}
              data-tip={t(commonWords.edit)}
              {...press(props.onEdit)}
            />
          )}
          <IconButton
            icon="trash"
            danger
            label={t(texts.deleteTask)}
            data-tip={t(commonWords.delete)}
            {...press(props.onDelete)}
          />
        </div>
      </header>
      {hasFailedOften(task) && <p className="sched-warn">{t(texts.autoPausedNote)}</p>}
      {!isEnded && mismatch && <p className="sched-warn">{mismatch}</p>}
      <dl className="sched-facts">
        <Fact label={t(texts.plan)}>{describeSchedule(task)}</Fact>
        <Fact label={t(texts.nextRun)}>
          {task.enabled && next_run_at ? runTimeInZone(next_run_at, timezone) : '—'}
        </Fact>
        {isTimer ? (
          <TimerFacts task={task} projects={projects} />
        ) : (
          <ProjectFacts task={task} projects={projects} />
        )}
      </dl>
      <h3>{t(kind === 'agent' ? texts.prompt : texts.command)}</h3>
      <div className={kind === 'agent' ? 'sched-text' : 'sched-text is-code'}>
        {kind === 'agent' ? spec.prompt : JSON.stringify(spec.argv ?? [], null, 2)}
      </div>
    </>
  );
}

type FactsProps = Pick<ScheduleDetailProps, 'task' | 'projects'>;

function TimerFacts({ task, projects }: FactsProps) {
  const t = useT();
  const stops = timerStopsText(task);
  const project = projects?.find(({ project_id }) => project_id === task.project_id);
  return (
    <>
      <Fact label={t(texts.runsIn)}>
        <BoundSessionLink sessionId={task.source_session_id} link />
        {project && ` · ${project.name}`}
      </Fact>
      {stops && <Fact label={t(texts.stops)}>{stops}</Fact>}
      <Fact label={t(texts.onBusy)}>{busyPolicyText(task)}</Fact>
      <Fact label={t(texts.notify)}>{notifyModeLabel(task.spec.notify_on)}</Fact>
    </>
  );
}

function ProjectFacts({ task, projects }: FactsProps) {
  const t = useT();
  const { kind, spec, created_via, source_session_id: source } = task;
  const { harness, model, reasoning_effort: effort } = spec;
  const project = projects?.find(({ project_id }) => project_id === task.project_id);
  return (
    <>
      <Fact label={t(texts.project)}>{project?.name ?? t(texts.projectDeleted)}</Fact>
      {kind === 'agent' ? (
        <Fact label={t(texts.model)}>
          {harness ? harnessDisplayName(harness) : t(texts.followConfig)} ·{' '}
          <ModelName harness={harness ?? 'claude_code'} model={model} />
          {isEffortLevel(effort) && ` · ${t(effortLevels[effort].label)}`}
        </Fact>
      ) : (
        <Fact label={t(commonWords.type)}>{t(texts.script)}</Fact>
      )}
      <Fact label={t(texts.notify)}>{notifyModeLabel(spec.notify_on)}</Fact>
      {kind === 'agent' && <Fact label={t(texts.task)}>{sessionModeLabel(spec.session_mode)}</Fact>}
      <Fact label={t(texts.createdVia)}>
        {created_via === 'manual' ? (
          t(texts.manual)
        ) : source ? (
          <ScheduleSourceLink sessionId={source} />
        ) : (
          t(texts.fromChat)
        )}
      </Fact>
    </>
  );
}
