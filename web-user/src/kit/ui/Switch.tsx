/*
 * Draws an on/off switch as a button whose state belongs to the parent: a click only reports the
 * opposite of `checked`, and the look changes once the parent passes the new value. The focus hook
 * is told when the switch is disabled, and its ref has to stay on the button.
 */
import { classNames } from './classNames.ts';
import './Switch.css';
import { useFocusAfterWork } from './useFocusAfterWork.ts';

export interface SwitchProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  label: string;
  disabled?: boolean;
  small?: boolean;
  id?: string;
  'aria-describedby'?: string;
}

export function Switch({
  checked,
  onChange,
  label,
  disabled = false,
  small,
  id,
  'aria-describedby': describedBy,
}: SwitchProps) {
  const button = useFocusAfterWork(disabled, undefined);
  return (
    <button
      ref={button}
      type="button"
      role="switch"
      aria-checked={checked}
      aria-label={label}
      aria-describedby={describedBy}
      className={classNames('sw', small && 'sm')}
      id={id}
      disabled={disabled}
      onClick={() => onChange(!checked)}
    >
      <i />
    </button>
  );
}
