import {
  useDeferredValue,
  useLayoutEffect,
  useRef,
  type KeyboardEvent,
  type ReactNode,
} from 'react';
import { isComposing } from '../../text/composing.ts';
import { SearchInput } from '../SearchInput.tsx';
import { Status } from '../Status.tsx';
import './MenuSearch.css';

export interface MenuSearchProps {
  label: string;
  query: string;
  onChange: (query: string) => void;
  onEnter: () => void;
}

/** Searches a menu from its header. It has the focus at first, and the arrow keys lead to the items. */
export function MenuSearch({ label, query, onChange, onEnter }: MenuSearchProps) {
  function handleKey(event: KeyboardEvent): void {
    // These move within the text, not through the menu.
    if (event.key === 'Home' || event.key === 'End') event.stopPropagation();
    if (event.key !== 'Enter' || isComposing(event.nativeEvent)) return;
    event.preventDefault();
    onEnter();
  }
  return (
    <SearchInput
      ref={focusQuietly}
      label={label}
      value={query}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={handleKey}
    />
  );
}

export interface MenuListProps {
  label: string;
  /** Stands in place of the items when there are none. */
  emptyText: string;
  /** The items, or an empty list. */
  children: readonly ReactNode[] | undefined;
}

/** More items than are in view. */
const AT_FIRST = 20;

/** The items that a `MenuSearch` finds, however many. */
export function MenuList({ label, emptyText, children }: MenuListProps) {
  const list = useRef<HTMLDivElement>(null);
  // The menu opens with what is in view, and the rest follows.
  const isWhole = useDeferredValue(true, false);
  // It never gets lower again: a menu that shrinks moves, and its field with it, while the user types.
  useLayoutEffect(() => {
    const box = list.current;
    if (box) box.style.minHeight = `${box.offsetHeight}px`;
  }, [children]);
  return (
    <div ref={list} role="group" aria-label={label} className="qd-menu-list">
      {children?.length ? (
        children.slice(0, isWhole ? undefined : AT_FIRST)
      ) : (
        <Status className="qd-menu-none">{emptyText}</Status>
      )}
    </div>
  );
}

function focusQuietly(element: HTMLElement | null): void {
  element?.focus({ preventScroll: true });
}
