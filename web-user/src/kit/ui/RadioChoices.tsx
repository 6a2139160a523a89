import type { ReactNode } from 'react';
import { classNames } from './classNames.ts';
import './RadioChoices.css';

export interface RadioChoicesProps<Value extends string> {
  label: string;
  /** Unique in the page: the browser groups radio buttons by it. */
  name: string;
  options: readonly { value: Value; title: ReactNode; desc?: ReactNode }[];
  value: Value | undefined;
  onChange: (value: Value) => void;
  disabled?: boolean;
  /** Side by side instead of one below the other. */
  inline?: boolean;
  size?: 'sm' | 'md';
  className?: string;
}

export function RadioChoices<Value extends string>({
  label,
  name,
  options,
  value: chosen,
  onChange,
  disabled,
  inline,
  size = 'md',
  className,
}: RadioChoicesProps<Value>) {
  return (
    <div
      role="radiogroup"
      aria-label={label}
      className={classNames(
        's-choices',
        inline && 's-choices--inline',
        size === 'sm' && 's-choices--sm',
        className,
      )}
    >
      {options.map(({ value, title, desc }) => (
        <label key={value} className="s-choice">
          <input
            type="radio"
            name={name}
            value={value}
            checked={value === chosen}
            disabled={disabled}
            onChange={() => onChange(value)}
          />
          <span>
            {desc ? (
              <>
                <b>{title}</b>
                <br />
                <small>{desc}</small>
              </>
            ) : (
              title
            )}
          </span>
        </label>
      ))}
    </div>
  );
}
