import type { TextPair } from '@qd/core/text.ts';
import { useId, useRef, useState, type KeyboardEvent } from 'react';
import { isComposing } from '../../text/composing.ts';
import { useT } from '../../text/useT.ts';
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';
import { useFocusAfterWork } from '../useFocusAfterWork.ts';
import './float.css';
import './Select.css';
import { SelectList, type SelectAim, type SelectOption } from './SelectList.tsx';

const selectTexts = {
  choose: { zh: '请选择', en: 'Choose an option' },
} satisfies Record<string, TextPair>;

export interface SelectProps<Value extends string> {
  value: Value;
  options: readonly SelectOption<Value>[];
  /** Called only when the choice differs from `value`. */
  onChange: (value: Value) => void;
  'aria-label'?: string;
  title?: string;
  disabled?: boolean;
  className?: string;
}

/** A list with a new number is a new opening, also while the one before still fades out. */
type ListState =
  | { state: 'closed' }
  | { state: 'open'; opening: number; aim: SelectAim }
  | { state: 'closing'; opening: number; aim: SelectAim };

/** A choice among few: a button that opens a list. */
export function Select<Value extends string>({
  value,
  options,
  onChange,
  'aria-label': label,
  title,
  disabled,
  className,
}: SelectProps<Value>) {
  const t = useT();
  const listId = useId();
  const trigger = useFocusAfterWork(Boolean(disabled), undefined);
  const openings = useRef(0);
  const [list, setList] = useState<ListState>({ state: 'closed' });
  const isOpen = list.state === 'open';
  const shown = options.find((option) => option.value === value)?.label ?? t(selectTexts.choose);

  function open(aim: SelectAim): void {
    openings.current += 1;
    setList({ state: 'open', opening: openings.current, aim });
  }

  function close({ focusTrigger = false } = {}): void {
    if (focusTrigger) trigger.current?.focus({ preventScroll: true });
    setList((current) => (current.state === 'open' ? { ...current, state: 'closing' } : current));
  }

  function openByKey(event: KeyboardEvent): void {
    if (isComposing(event.nativeEvent) || !['ArrowDown', 'ArrowUp'].includes(event.key)) return;
    event.preventDefault();
    event.stopPropagation();
    open(event.key === 'ArrowDown' ? 'selected' : 'last');
  }

  return (
    <span className={classNames('core-select', className)}>
      <button
        ref={trigger}
        type="button"
        className="core-select-trigger"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        aria-controls={isOpen ? listId : undefined}
        aria-label={label && `${label}: ${shown}`}
        data-value={value}
        title={title}
        disabled={disabled}
        onClick={({ detail: clicks }) => {
          if (!isOpen) open('selected');
          // The second half of a double click leaves the list open.
          else if (clicks < 2) close();
        }}
        onKeyDown={openByKey}
      >
        <span className="core-select-value">{shown}</span>
        <Icon name="arrow-down-s" />
      </button>
      {list.state !== 'closed' && (
        <SelectList
          key={list.opening}
          id={listId}
          label={label}
          trigger={trigger}
          value={value}
          options={options}
          aim={list.aim}
          isOpen={isOpen}
          onClose={close}
          onGone={() => setList({ state: 'closed' })}
          onChoose={(chosen) => {
            close({ focusTrigger: true });
            if (chosen !== value) onChange(chosen);
          }}
        />
      )}
    </span>
  );
}
