/*
 * Draws everything about one subagent from a single view that already carries its name, colour and
 * words. The main component lays out the head, the brief and the footer, and hands the same view
 * on to the parts for steps, changed files and outcome; the last two draw nothing when there is
 * nothing to tell. The status decides most of what varies: the spinner, the Stop button and the
 * closing box. Changes arrive as a new view from the parent, and the one piece of local state is
 * the set of steps that were there at first.
 */
import type { SubagentStep } from '@qd/core/domain/subagents/subagents.ts';
import type { StepKind } from '@qd/core/domain/subagents/stepLabel.ts';
import type { SubagentStatus } from '@qd/core/timeline/subagents.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState, type ReactNode } from 'react';
import { LineCount } from '#app/sessions/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, classNames, Icon, Shimmer, type IconName } from '#kit/ui/index.ts';
import type { DecoratedSubagentView } from './decorateSubagentView.ts';
import { SubagentAvatar, SubagentSpinner } from './SubagentAvatar.tsx';
import './subagentDetail.css';
import { subagentDuration } from './subagentDuration.ts';
import { SubagentElapsed } from './SubagentElapsed.tsx';
import { subagentFileTotals } from './subagentFiles.ts';
import { subagentTexts as texts } from './subagentTexts.ts';

/**
 * Keyed by the full status type, so a new status doesn't compile until it has a text here.
 */
const statusTexts: Readonly<Record<SubagentStatus, TextPair>> = {
  queued: texts.queued,
  run: texts.running,
  wait: commonWords.waiting,
  done: texts.done,
  stopped: commonWords.stopped,
  failed: commonWords.failed,
};

/**
 * A failed step shows the warning sign whatever its kind, and a running one a spinner, so these
 * icons are for the rest.
 */
const STEP_ICONS: Readonly<Record<StepKind, IconName>> = {
  read: 'filecode',
  edit: 'edit',
  run: 'terminal',
  search: 'search',
  web: 'globe',
  shot: 'image',
  warn: 'warnline',
  agent: 'chat',
  other: 'code',
};

export interface SubagentDetailProps {
  view: DecoratedSubagentView;
  onLocate: () => void;
  /** Absent where the agent's subagents can't be stopped. */
  onStop?: () => void;
  /**
   * Without it the changed files are still listed, but their buttons are disabled.
   */
  onOpenFile?: (path: string) => void;
}

/** What one subagent was asked, does and has changed. */
export function SubagentDetail({ view, onLocate, onStop, onOpenFile }: SubagentDetailProps) {
  const t = useT();
  const { pal, name, task, status, brief, model, effort, startedAt, endedAt } = view;
  // Just `run` counts: with `queued` or `wait` the avatar stands still, the status has a plain
  // mark and Stop isn't offered, even if `onStop` is given.
  const isRunning = status === 'run';
  return (
    <section className="sd" aria-label={t(texts.tabLabel, { name })}>
      <div className="sd-bd">
        <header className="sd-hd">
          <SubagentAvatar pal={pal} size={34} run={isRunning} />
          <div>
            <b>{name}</b>
            <p>{task}</p>
          </div>
          <span className={`sd-st is-${status}`}>
            {isRunning ? <SubagentSpinner size={10} /> : <i />}
            {t(statusTexts[status])}
          </span>
        </header>
        <p className="sd-mt">
          <span>{t(texts.startedByMain)}</span>
          {(model || effort) && <span>{[model, effort].filter(Boolean).join(' · ')}</span>}
          {startedAt !== undefined && (
            <span>
              {t(texts.elapsed)} <SubagentElapsed start={startedAt} end={endedAt} />
            </span>
          )}
        </p>
        <h4>{t(texts.brief)}</h4>
        <p className="sd-br">{brief}</p>
        <Activity view={view} />
        <ChangedFiles view={view} onOpenFile={onOpenFile} />
        <Result view={view} />
      </div>
      <footer className="sd-ft">
        <span>{t(texts.readOnly)}</span>
        {isRunning && onStop && (
          <Button size="sm" variant="ghost" onClick={onStop}>
            <Icon name="stopc" size={14} />
            {t(texts.stop)}
          </Button>
        )}
        <Button size="sm" onClick={onLocate}>
          {t(texts.showInChat)}
        </Button>
      </footer>
    </section>
  );
}

/**
 * The set of first keys is taken once, on mount, and doesn't grow. So a step that comes later
 * keeps `is-new` through further redraws, instead of losing the class at the next change of the
 * list.
 */
function Activity({ view: { pal, status, steps, startedAt } }: { view: DecoratedSubagentView }) {
  const t = useT();
  // What is there at first doesn't come in.
  const [first] = useState(() => new Set(steps.map(({ key }) => key)));
  // Whatever no longer runs counts as finished, failures included: of three steps, one running and
  // one failed, n is 2.
  const finished = steps.filter((step) => step.status !== 'run').length;
  return (
    <>
      <h4>
        {t(texts.activity)}
        <span>{t(texts.steps, { n: finished })}</span>
      </h4>
      <ol>
        {steps.map((step) => (
          <StepLine
            key={step.key}
            step={step}
            isNew={!first.has(step.key)}
            color={`var(--tvc-ag-${pal})`}
            startedAt={startedAt}
          />
        ))}
        {status === 'queued' && (
          <li className="sd-sp">
            <Icon name="time" />
            <span>{t(texts.queued)}</span>
          </li>
        )}
      </ol>
    </>
  );
}

interface StepLineProps {
  step: SubagentStep;
  isNew: boolean;
  /** Of the subagent. */
  color: string;
  /** When the subagent began, from which the step's time counts. */
  startedAt: number | undefined;
}

function StepLine({ step, isNew, color, startedAt }: StepLineProps) {
  const t = useT();
  // The time drawn runs from the subagent's start to the step's end, and isn't the step's own
  // length: a start at 10,000 and an end at 14,000 give 4,000 ms. If either is missing, no time is
  // drawn.
  const { kind, text, status, endedAt } = step;
  const isRunning = status === 'run';
  // A step of kind `warn` is marked whatever its status, and a failed one whatever its kind.
  const isWarning = kind === 'warn' || status === 'failed';
  return (
    <li className={classNames('sd-sp', isWarning && 'is-warn', isNew && 'is-new')}>
      {isRunning ? (
        <SubagentSpinner size={13} color={color} />
      ) : (
        <Icon name={isWarning ? 'warnline' : STEP_ICONS[kind]} />
      )}
      <span className={isRunning ? 'qd-shim' : undefined}>
        {isRunning ? <Shimmer text={t(text)} /> : t(text)}
      </span>
      {endedAt !== undefined && startedAt !== undefined && (
        <time>{subagentDuration(endedAt - startedAt, t)}</time>
      )}
    </li>
  );
}

/**
 * A file's counts are drawn if at least one is known, with 0 for the other: no `add` and a `del`
 * of 3 give 0 and 3. An `add` of 0 counts as known, since `??` doesn't pass over zero.
 */
function ChangedFiles({
  view: { files },
  onOpenFile,
}: Pick<SubagentDetailProps, 'view' | 'onOpenFile'>) {
  const t = useT();
  // Must stay below the hook, as React needs the same hooks on each render, also when the first
  // file arrives.
  if (files.length === 0) return null;
  const totals = subagentFileTotals(files);
  return (
    <>
      <h4>
        {t(texts.itsChanges, { n: files.length })}
        {totals && (
          <span>
            <LineCount {...totals} />
          </span>
        )}
      </h4>
      {files.map(({ path, add, del }) => (
        <button
          key={path}
          type="button"
          className="ch-row"
          disabled={!onOpenFile}
          onClick={() => onOpenFile?.(path)}
        >
          <Icon name="filecode" />
          <span className="cut">{path}</span>
          {(add ?? del) !== undefined && (
            <span className="num">
              <LineCount add={add ?? 0} del={del ?? 0} />
            </span>
          )}
        </button>
      ))}
    </>
  );
}

function Result({ view: { status, result } }: { view: DecoratedSubagentView }): ReactNode {
  const t = useT();
  // `||` lets an empty result fall back to the note, too, which `??` would not.
  const ends: Partial<Record<SubagentStatus, { head: TextPair; text: string }>> = {
    done: { head: texts.handedBack, text: result || t(texts.doneNote) },
    failed: { head: texts.notFinished, text: result || t(texts.failedNote) },
    // Whatever it has still said, it wasn't done.
    stopped: { head: commonWords.stopped, text: t(texts.stoppedNote) },
  };
  // A status without an entry, such as `run` or `queued`, has no outcome to show.
  const end = ends[status];
  if (!end) return null;
  return (
    <div className={`sd-rs is-${status}`}>
      <Icon name={status === 'failed' ? 'warnline' : 'okcircle'} />
      <div>
        <b>{t(end.head)}</b>
        <p>{end.text}</p>
      </div>
    </div>
  );
}
