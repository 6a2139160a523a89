import { useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Icon, Menu, MenuItem } from '#kit/ui/index.ts';
import { projectTexts } from '../texts.ts';

export interface ChoiceDropdownProps<Value extends string> {
  label: string;
  value: Value;
  /** The first one shows for a value that is none of them. */
  options: readonly [Choice<Value>, ...Choice<Value>[]];
  onChange: (value: Value) => void;
  disabled?: boolean;
}

interface Choice<Value extends string> {
  value: Value;
  title: string;
  sub: string;
}

/** A choice among few that need a word of explanation each. */
export function ChoiceDropdown<Value extends string>(props: ChoiceDropdownProps<Value>) {
  const { label, value, options, onChange, disabled = false } = props;
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const { title } = options.find((option) => option.value === value) ?? options[0];

  return (
    <>
      <button
        ref={button}
        type="button"
        className="core-select-trigger"
        aria-label={t(projectTexts.labelHint, { label, hint: title })}
        aria-haspopup="menu"
        disabled={disabled}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span className="core-select-value">{title}</span>
        <Icon name="arrow-down-s" />
      </button>
      <Menu
        open={isOpen && !disabled}
        onClose={() => setIsOpen(false)}
        anchor={button}
        align="end"
        label={label}
        className="po-choices"
      >
        {options.map((option) => (
          <MenuItem
            key={option.value}
            role="menuitemradio"
            aria-checked={option.value === value}
            meta={option.value === value ? <Icon name="check" /> : undefined}
            onSelect={() => onChange(option.value)}
          >
            {option.title}
            <small>{option.sub}</small>
          </MenuItem>
        ))}
      </Menu>
    </>
  );
}
