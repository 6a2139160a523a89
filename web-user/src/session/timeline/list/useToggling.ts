import { useEffect, useState } from 'react';

/** Longer than a part of a row takes to open. */
const TOGGLED_AFTER_MS = 500;

/** Whether the user is just opening or closing a part of the transcript. */
export function useToggling(container: HTMLElement): boolean {
  const [isToggling, setIsToggling] = useState(false);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const onClick = ({ target }: MouseEvent) => {
      if (!(target instanceof Element) || !target.closest('[aria-expanded], summary')) return;
      setIsToggling(true);
      clearTimeout(timer);
      timer = setTimeout(() => setIsToggling(false), TOGGLED_AFTER_MS);
    };
    // Before the row answers to it.
    container.addEventListener('click', onClick, { capture: true });
    return () => {
      clearTimeout(timer);
      container.removeEventListener('click', onClick, { capture: true });
    };
  }, [container]);

  return isToggling;
}
