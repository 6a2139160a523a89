import { useId, type ReactNode } from 'react';
import './CardChoices.css';
import { Icon } from './icons/Icon.tsx';

export interface CardChoicesProps<Value extends string> {
  label: string;
  options: readonly { value: Value; icon?: ReactNode; title: string; desc?: string }[];
  value: Value;
  onChange: (value: Value) => void;
}

/** A choice among a few things with two lines each. */
export function CardChoices<Value extends string>(props: CardChoicesProps<Value>) {
  const { label, options, value: chosen, onChange } = props;
  const group = useId();
  return (
    <div role="radiogroup" aria-label={label} className="qd-cards">
      {options.map(({ value, icon, title, desc }) => (
        <label key={value} className="qd-card">
          <input
            type="radio"
            className="sr-only"
            name={group}
            checked={value === chosen}
            onChange={() => onChange(value)}
          />
          {icon}
          <span>
            {title}
            <small>{desc}</small>
          </span>
          {value === chosen && <Icon name="check" />}
        </label>
      ))}
    </div>
  );
}
