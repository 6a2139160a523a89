import { useEffect, useState } from 'react';
import { rowAround } from '../find/selectedRowsText.ts';

/** Longer than a part of a row takes to open. */
const TOGGLED_AFTER_MS = 500;

/** Whether the user is just opening or closing a part of the transcript, or writes in one of its rows. */
export function useToggling(container: HTMLElement): boolean {
  const [isToggling, setIsToggling] = useState(false);
  const [isWriting, setIsWriting] = useState(false);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const onClick = ({ target }: MouseEvent) => {
      if (!(target instanceof Element) || !target.closest('[aria-expanded], summary')) return;
      setIsToggling(true);
      clearTimeout(timer);
      timer = setTimeout(() => setIsToggling(false), TOGGLED_AFTER_MS);
    };
    const onFocus = ({ target }: FocusEvent) => {
      const row = rowAround(target as Node, container);
      setIsWriting(Boolean(row?.querySelector('textarea, input:enabled')));
    };
    // Before the row answers to it.
    container.addEventListener('click', onClick, { capture: true });
    document.addEventListener('focusin', onFocus);
    return () => {
      clearTimeout(timer);
      container.removeEventListener('click', onClick, { capture: true });
      document.removeEventListener('focusin', onFocus);
    };
  }, [container]);

  return isToggling || isWriting;
}
