/*
 * Leads the user through scripts, secrets and variables, one step at a time. useForm holds what
 * was typed under a key of the project, and each drawing lays it over the current rows of initial,
 * so the card can show new needs beside an old draft. The children report changes back into that
 * draft, and leaving the last step hands the whole form to onFinish. Step, open script and skip
 * marks live only in the card and start afresh when it is mounted again.
 */
import { useEffect, useId, useRef, useState } from 'react';
import { requestTexts } from '#app/requests/index.ts';
import { useForm } from '#app/typed/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon, IconButton, useEscapeInside } from '#kit/ui/index.ts';
import { envStepComplete } from '../setupRules.ts';
import { rowsByNow, type EnvReviewForm, type EnvRow } from './envRows.ts';
import { EnvRowsTable } from './EnvRowsTable.tsx';
import './review.css';
import { REVIEW_STEP_TITLES, reviewTexts as texts } from './reviewTexts.ts';
import { ScriptFields, type ScriptName } from './ScriptFields.tsx';

export interface EnvReviewCardProps {
  projectId: string;
  /** What there is by now. */
  initial: EnvReviewForm;
  /** It opened by itself, because the project lacks something. */
  attn?: boolean;
  onClose: () => void;
  /** With which steps the user has skipped. Tells whether what was typed is stored. */
  onFinish: (form: EnvReviewForm, skipped: readonly boolean[]) => Promise<boolean>;
}

/** Both may hold secrets. */
const ROWS = ['secrets', 'vars'] as const;
const LAST_STEP = REVIEW_STEP_TITLES.length - 1;

/** Where the user confirms how a project is set up, and gives it the values that it needs. */
export function EnvReviewCard(props: EnvReviewCardProps) {
  const { projectId, initial, attn = false, onClose, onFinish } = props;
  const t = useT();
  const titleId = useId();
  const body = useRef<HTMLDivElement>(null);
  // What the project lacks is something new, and kept while the user looks for it elsewhere.
  const [isEdit] = useState(!attn);
  const options = { isEdit, secrets: ROWS };
  const { changes, values, change, save } = useForm(`env:${projectId}`, initial, options);
  // These lists still contain the rows taken out. A removed row of initial has to stay in the
  // draft with its mark, or rowsByNow would find no entry for it and bring it back.
  const rows = {
    secrets: rowsByNow(changes.secrets ?? [], initial.secrets),
    vars: rowsByNow(changes.vars ?? [], initial.vars),
  };
  // What the user sees and onFinish receives: the same rows without those taken out.
  const form: EnvReviewForm = {
    ...values,
    secrets: rows.secrets.filter(({ isOut }) => !isOut),
    vars: rows.vars.filter(({ isOut }) => !isOut),
  };
  const [step, setStep] = useState(0);
  const [edited, setEdited] = useState<ScriptName>();
  // One mark for each step, in their order.
  const [skipped, setSkipped] = useState<readonly boolean[]>([false, false, false]);
  // Holds back both ways forward, the arrow and the primary button. Skip doesn't ask for it.
  const isComplete = envStepComplete(form, step);

  // Runs after the new step is drawn, when its table has marked the field to begin with. The table
  // is keyed by step, so it chooses that field anew for secrets and for variables. The scripts
  // mark none, and the focus then stays where it is.
  useEffect(() => {
    const field = body.current?.querySelector<HTMLElement>('[data-review-first]');
    field?.focus({ preventScroll: true });
  }, [step]);

  // Closes an open script as well, so that it isn't still open when the user comes back to the
  // first step.
  function turn(next: number): void {
    setEdited(undefined);
    setStep(next);
  }

  // The marks are worked out here because the state shows them only on the next drawing, too late
  // for onFinish. Skipping the secrets gives [false, true, false]; coming back and pressing Next
  // turns that mark to false again. The arrows go through turn alone and leave the marks as they
  // are.
  function leave(isSkipped: boolean): void {
    const marks = skipped.with(step, isSkipped);
    setSkipped(marks);
    if (step < LAST_STEP) turn(step + 1);
    else void save(() => onFinish(form, marks));
  }

  // An open script takes the first Escape, and the card closes on the next.
  const escape = useEscapeInside(() => (edited ? setEdited(undefined) : onClose()));

  // Applies the change to the full list, not to the filtered one in form, so that rows taken out
  // earlier keep their marks. Only the second and third step may call it, as any step but 1 means
  // the variables.
  function setRows(next: (rows: readonly EnvRow[]) => readonly EnvRow[]): void {
    const name = step === 1 ? 'secrets' : 'vars';
    change({ [name]: next(rows[name]) });
  }

  // As the chat above and the folded card call it.
  const name = t(attn ? requestTexts.needsInput : texts.title);
  return (
    <section className="ask er-card" aria-label={name} {...escape}>
      <header className="ask-hd">
        <Icon name="question" />
        <span className="cut">{name}</span>
        <span className="ask-pg">
          <IconButton
            icon="chev-left"
            label={t(commonWords.previous)}
            disabled={step === 0}
            onClick={() => turn(step - 1)}
          />
          {step + 1} / {REVIEW_STEP_TITLES.length}
          <IconButton
            icon="chev-right"
            label={t(commonWords.next)}
            disabled={step === LAST_STEP || !isComplete}
            onClick={() => turn(step + 1)}
          />
        </span>
        <IconButton icon="close" label={t(attn ? texts.later : texts.collapse)} onClick={onClose} />
      </header>
      <div ref={body} className="ask-bd" role="dialog" aria-labelledby={titleId}>
        <p className="ask-hint">{t(texts.lead)}</p>
        <p className="ask-q er-title" id={titleId}>
          {t(REVIEW_STEP_TITLES[step]!)}
        </p>
        <p className="ask-hint">{t([texts.scripts, texts.secrets, texts.vars][step]!)}</p>
        {step === 0 ? (
          <ScriptFields form={form} edited={edited} onEdit={setEdited} onChange={change} />
        ) : (
          <EnvRowsTable
            key={step}
            kind={step === 1 ? 'secret' : 'variable'}
            rows={step === 1 ? form.secrets : form.vars}
            onChange={setRows}
          />
        )}
        <footer className="ask-ft">
          {step === 0 ? (
            <span />
          ) : (
            <Button variant="ghost" onClick={() => setRows((rows) => [...rows, newRow()])}>
              <Icon name="plus" />
              {t(step === 1 ? texts.addSecret : texts.addVar)}
            </Button>
          )}
          <Button variant="ghost" onClick={() => leave(true)}>
            {t(commonWords.skip)}
          </Button>
          <Button variant="primary" disabled={!isComplete} onClick={() => leave(false)}>
            {t(step === LAST_STEP ? texts.finish : commonWords.next)}
          </Button>
        </footer>
      </div>
    </section>
  );
}

/**
 * The random id keeps the row apart from those of initial, which go by name. rowsByNow keeps it
 * because it is unsaved and not among them.
 */
function newRow(): EnvRow {
  return { id: crypto.randomUUID(), key: '', value: '', saved: false };
}
