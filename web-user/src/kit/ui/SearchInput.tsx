import type { ComponentProps } from 'react';
import { classNames } from './classNames.ts';
import { Icon } from './icons/Icon.tsx';
import './SearchInput.css';

export interface SearchInputProps extends ComponentProps<'input'> {
  label: string;
  /** Stands in a page or dialog, with a frame of its own, and not at the top of its list. */
  framed?: boolean;
}

/** Narrows down the list below it. */
export function SearchInput({ label, framed, ...rest }: SearchInputProps) {
  return (
    <div className={classNames('qd-q', framed && 'qd-q--framed')}>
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
