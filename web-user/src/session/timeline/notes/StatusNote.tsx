/*
 * Chooses how a status row is drawn. `StatusNote` gives it the line, and `NoteBody` hands the row
 * to one component by its variant or by the details it carries. Rows that fit none of these end in
 * `PlainNote`, which needs no more than a text.
 */
import { regroupNoticeText } from '@qd/core/domain/notices/regroup.ts';
import { use } from 'react';
import { useT } from '#kit/text/useT.ts';
import { AnyText, isIconName } from '#kit/ui/index.ts';
import { NotesContext } from '../rows/rowContexts.ts';
import type { RowOf, RowProps } from '../rows/rowRenderer.ts';
import { EnvWakeStep } from './EnvWakeStep.tsx';
import { ModelSwitchNote } from './ModelSwitchNote.tsx';
import { Note, NoteLine } from './Note.tsx';
import { NoteActionLink } from './NoteActionLink.tsx';
import { RunEnvNote } from './RunEnvNote.tsx';
import { TimerNote } from './TimerNote.tsx';

/** What happened around the agent's work: its environment, its model, its timers, its place. */
export function StatusNote({ row }: RowProps<'status'>) {
  return (
    <NoteLine>
      <NoteBody row={row} />
    </NoteLine>
  );
}

/**
 * The first match wins, so the order counts: a row with both a timer and a regroup is drawn as a
 * timer, and a variant with its own component goes before both.
 */
function NoteBody({ row }: RowProps<'status'>) {
  if (row.variant === 'env') return <EnvWakeStep row={row} />;
  if (row.variant === 'modelSwitch') return <ModelSwitchNote row={row} />;
  // A row of this variant without a mark goes on to the tests below.
  if (row.variant === 'runEnv' && row.runEnv) return <RunEnvNote row={row} />;
  if (row.timer) return <TimerNote row={row} timer={row.timer} />;
  if (row.regroup) return <RegroupNote regroup={row.regroup} />;
  return <PlainNote row={row} />;
}

/** The session was moved to another project, or out of one. */
function RegroupNote({ regroup }: { regroup: NonNullable<RowOf<'status'>['regroup']> }) {
  const t = useT();
  const { projectName } = use(NotesContext);
  return (
    <Note icon="folder">
      <span>{t(regroupNoticeText(regroup, projectName))}</span>
    </Note>
  );
}

function PlainNote({ row: { tone = 'info', icon = '', msg, text, action } }: RowProps<'status'>) {
  const t = useT();
  // Used when the row's icon is missing or no known name: a warning gets `warnline`, each other
  // tone `stopc`.
  const usualIcon = tone === 'warning' ? 'warnline' : 'stopc';
  return (
    <Note icon={isIconName(icon) ? icon : usualIcon} look={tone}>
      <span>
        <AnyText>{msg ? t(msg) : text}</AnyText>
      </span>
      {action && <NoteActionLink action={action} />}
    </Note>
  );
}
