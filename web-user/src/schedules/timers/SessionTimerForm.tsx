import type { NewTimerForm } from '@qd/core/domain/timers/sessionTimers.ts';
import { sessionTimerPanelTexts as texts } from '@qd/core/domain/timers/sessionTimerTexts.ts';
import { useEffect, useId, type FormEvent } from 'react';
import type { Form } from '#app/typed/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, closeByEscape, Field, Input, RadioChoices, useLatest } from '#kit/ui/index.ts';

const NAME_MAX = 64;
export const EMPTY_TIMER: NewTimerForm = {
  prompt: '',
  name: '',
  mode: 'delay',
  minutes: 10,
  cron: '*/30 * * * *',
};

export interface SessionTimerFormProps {
  form: Form<NewTimerForm>;
  onSave: () => void;
  onCancel: () => void;
}

export function SessionTimerForm(props: SessionTimerFormProps) {
  const { form, onSave, onCancel } = props;
  const { values, change } = form;
  const t = useT();
  const id = useId();

  function submit(event: FormEvent): void {
    event.preventDefault();
    onSave();
  }

  // What was typed is kept: the timers close instead.
  const cancel = useLatest(onCancel);
  useEffect(
    () => (form.isChanged ? undefined : closeByEscape(() => cancel.current())),
    [form.isChanged, cancel],
  );

  return (
    <form
      className="timers-form"
      aria-label={t(texts.create)}
      // What is wrong stands below the list, in the interface's own language.
      noValidate
      onSubmit={submit}
    >
      <Field label={t(texts.prompt)} id={`${id}prompt`}>
        <textarea
          id={`${id}prompt`}
          className="qd-input"
          rows={3}
          autoFocus
          value={values.prompt}
          onChange={(event) => change({ prompt: event.target.value })}
        />
      </Field>
      <Field label={t(texts.name)}>
        <Input
          maxLength={NAME_MAX}
          value={values.name}
          onChange={(event) => change({ name: event.target.value })}
        />
      </Field>
      <RadioChoices
        inline
        size="sm"
        name={`${id}mode`}
        label={t(texts.plan)}
        value={values.mode}
        options={[
          { value: 'delay', title: t(texts.modeDelay) },
          { value: 'cron', title: t(texts.modeCron) },
        ]}
        onChange={(mode) => change({ mode })}
      />
      {values.mode === 'delay' ? (
        <Field label={t(texts.minutes)}>
          <Input
            type="number"
            min={1}
            max={10_080}
            value={Number.isNaN(values.minutes) ? '' : values.minutes}
            onChange={(event) => change({ minutes: event.target.valueAsNumber })}
          />
        </Field>
      ) : (
        <Field label={t(texts.cron)}>
          <Input
            mono
            value={values.cron}
            onChange={(event) => change({ cron: event.target.value })}
          />
        </Field>
      )}
      <div className="timers-form-end">
        <Button onClick={onCancel}>{t(texts.cancel)}</Button>
        <Button type="submit" variant="primary" busy={form.isSaving}>
          {t(texts.save)}
        </Button>
      </div>
    </form>
  );
}
