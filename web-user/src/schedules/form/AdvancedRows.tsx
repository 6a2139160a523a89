import { useState, type ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Chevron, Switch } from '#kit/ui/index.ts';
import { NOTIFY_OPTIONS, type NotifyMode } from '../choices.ts';
import { scheduleTexts as texts } from '../scheduleTexts.ts';
import { FormRow, SelectRow } from './FormRow.tsx';
import type { ScheduleFormState } from './formState.ts';

const NOTIFY_MODES: readonly NotifyMode[] = ['all', 'failed', 'off'];

export interface AdvancedRowsProps {
  state: ScheduleFormState;
  onChange: (fields: Partial<ScheduleFormState>) => void;
  /** What the agent runs with. */
  modelRows: ReactNode;
}

/** What hardly anybody changes. */
export function AdvancedRows({ state, onChange, modelRows }: AdvancedRowsProps) {
  const t = useT();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        className="sched-more"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        {t(texts.advanced)}
        <Chevron dir="right" open={isOpen} />
      </button>
      {isOpen && (
        <div>
          <SelectRow
            label={t(texts.notify)}
            value={state.notify}
            options={NOTIFY_MODES.map((mode) => [mode, t(NOTIFY_OPTIONS[mode].label)])}
            onChange={(notify) => onChange({ notify })}
          />
          {state.kind === 'agent' && (
            <>
              <FormRow label={t(texts.newEachRun)}>
                <Switch
                  label={t(texts.newEachRun)}
                  checked={state.sessionMode === 'new_each_run'}
                  onChange={(isOn) => onChange({ sessionMode: isOn ? 'new_each_run' : 'continue' })}
                />
              </FormRow>
              {modelRows}
            </>
          )}
        </div>
      )}
    </>
  );
}
