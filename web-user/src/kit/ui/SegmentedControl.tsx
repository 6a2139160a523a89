import { useLayoutEffect, useRef, type KeyboardEvent, type ReactNode } from 'react';
import { classNames } from './classNames.ts';
import './SegmentedControl.css';

export interface SegmentedOption<Value extends string> {
  value: Value;
  label: ReactNode;
  icon?: ReactNode;
  title?: string;
  /** Takes neither focus nor the choice. */
  disabled?: boolean;
  /** Takes focus, so that its title can tell why it can't be chosen. */
  unavailable?: boolean;
}

export interface SegmentedControlProps<Value extends string> {
  label: string;
  /** Undefined while nothing is chosen. */
  value: Value | undefined;
  options: readonly SegmentedOption<Value>[];
  onChange: (value: Value) => void;
  disabled?: boolean;
  /** The last choice is being carried out: the look and the focus stay, another choice waits. */
  busy?: boolean;
  variant?: 'sy';
  /** `tabs` when each choice shows another panel. */
  semantics?: 'radio' | 'tabs';
  /** `tab` makes every item a stop of the Tab key. */
  keyboard?: 'arrows' | 'tab';
  className?: string;
}

/** A row of choices, one of them chosen, with a mark that slides to it. */
export function SegmentedControl<Value extends string>({
  label,
  value,
  options,
  onChange,
  disabled = false,
  busy = false,
  variant,
  semantics = 'radio',
  keyboard = 'arrows',
  className,
}: SegmentedControlProps<Value>) {
  const group = useRef<HTMLDivElement>(null);
  const isTabs = semantics === 'tabs';
  const chosenIndex = options.findIndex((option) => option.value === value);
  const tabStop = Math.max(chosenIndex, 0);

  useLayoutEffect(() => {
    if (group.current) moveIndicator(group.current);
  }, [value, options]);

  useLayoutEffect(() => {
    const element = group.current;
    if (!element) return undefined;
    const observer = new ResizeObserver(() => moveIndicator(element));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  function choose(option: SegmentedOption<Value>): void {
    if (option.value !== value && !option.unavailable && !busy) onChange(option.value);
  }

  function moveByKey(event: KeyboardEvent): void {
    if (keyboard === 'tab' || disabled || busy) return;
    const move = moveOf(event.key, tabStop, options.length, isTabs);
    if (!move) return;
    event.preventDefault();

    for (let tried = 1; tried <= options.length; tried += 1) {
      const index = (move.from + move.step * tried + options.length * 2) % options.length;
      const option = options[index];
      if (!option || option.disabled) continue;
      choose(option);
      group.current?.querySelectorAll('button')[index]?.focus();
      return;
    }
  }

  return (
    <div
      ref={group}
      role={isTabs ? 'tablist' : 'radiogroup'}
      aria-label={label}
      aria-busy={busy || undefined}
      className={classNames('qd-seg', variant === 'sy' && 'qd-seg--sy', className)}
      onKeyDown={moveByKey}
    >
      <span className="qd-seg__ind" aria-hidden />
      {options.map((option, index) => {
        const isChosen = index === chosenIndex;
        return (
          <button
            key={option.value}
            type="button"
            role={isTabs ? 'tab' : 'radio'}
            aria-checked={isTabs ? undefined : isChosen}
            aria-selected={isTabs ? isChosen : undefined}
            aria-disabled={option.unavailable || undefined}
            className={classNames('qd-seg__item', isChosen && 'is-on')}
            title={option.title}
            disabled={disabled || option.disabled}
            tabIndex={keyboard === 'tab' || index === tabStop ? 0 : -1}
            onClick={() => choose(option)}
          >
            {option.icon}
            {option.label}
          </button>
        );
      })}
    </div>
  );
}

/** Where the search for the next option begins, and in which direction it goes. */
function moveOf(key: string, current: number, count: number, isTabs: boolean) {
  switch (key) {
    case 'ArrowRight':
      return { from: current, step: 1 };
    case 'ArrowLeft':
      return { from: current, step: -1 };
    case 'ArrowDown':
      return isTabs ? undefined : { from: current, step: 1 };
    case 'ArrowUp':
      return isTabs ? undefined : { from: current, step: -1 };
    case 'Home':
      return { from: -1, step: 1 };
    case 'End':
      return { from: count, step: -1 };
    default:
      return undefined;
  }
}

/** Puts the indicator under the chosen item. It slides only from where it already stood. */
function moveIndicator(group: HTMLElement): void {
  const item = group.querySelector<HTMLElement>('.is-on');
  if (!item || item.offsetWidth === 0) {
    delete group.dataset.ind;
    return;
  }
  group.style.setProperty('--seg-x', `${item.offsetLeft}px`);
  group.style.setProperty('--seg-w', `${item.offsetWidth}px`);
  if (group.dataset.ind) {
    group.dataset.ind = 'on';
    return;
  }
  group.dataset.ind = 'jump';
  requestAnimationFrame(() => {
    if (group.isConnected && group.dataset.ind) group.dataset.ind = 'on';
  });
}
