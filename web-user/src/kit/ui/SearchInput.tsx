import type { ComponentProps } from 'react';
import { Icon } from './icons/Icon.tsx';
import './SearchInput.css';

export interface SearchInputProps extends ComponentProps<'input'> {
  label: string;
}

/** Narrows down the list below it. */
export function SearchInput({ label, ...rest }: SearchInputProps) {
  return (
    <div className="qd-q">
      <Icon name="search" />
      <input
        aria-label={label}
        placeholder={label}
        autoComplete="off"
        spellCheck={false}
        {...rest}
      />
    </div>
  );
}
