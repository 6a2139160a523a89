/** Of the boxes that it stands for, all, some or none are checked. */
export type CheckState = 'off' | 'mix' | 'on';

export interface TriStateCheckboxProps {
  label?: string;
  state: CheckState;
  disabled: boolean;
  onToggle: () => void;
}

/** Stands for several boxes, of which some may be checked. */
export function TriStateCheckbox({ label, state, disabled, onToggle }: TriStateCheckboxProps) {
  return (
    <input
      ref={(box) => {
        // No attribute says it.
        if (box) box.indeterminate = state === 'mix';
      }}
      type="checkbox"
      aria-label={label}
      checked={state === 'on'}
      disabled={disabled}
      onChange={onToggle}
    />
  );
}
