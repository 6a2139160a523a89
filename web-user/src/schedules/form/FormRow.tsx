import type { ReactNode } from 'react';
import { Select } from '#kit/ui/index.ts';

/** One line of the form: its name and a control, which has the same name for those who don't see. */
export function FormRow({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="sched-field">
      <span aria-hidden>{label}</span>
      {children}
    </div>
  );
}

export interface SelectRowProps<Value extends string> {
  label: string;
  value: Value;
  options: readonly (readonly [value: Value, label: string])[];
  onChange: (value: Value) => void;
  disabled?: boolean;
}

export function SelectRow<Value extends string>({
  label,
  options,
  ...select
}: SelectRowProps<Value>) {
  return (
    <FormRow label={label}>
      <Select
        {...select}
        aria-label={label}
        options={options.map(([value, text]) => ({ value, label: text }))}
      />
    </FormRow>
  );
}
