import { useEffect } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import type { FindTarget } from './findTarget.ts';
import { selectedRowsText } from './selectedRowsText.ts';

/** Copies a selection with all of its rows, also those that aren't in the page. */
export function useRowCopy(target: FindTarget): void {
  const { container } = target;
  const latest = useLatest(target);

  useEffect(() => {
    const copy = (event: ClipboardEvent) => {
      const text = selectedRowsText(latest.current, getSelection());
      if (text === undefined || !event.clipboardData) return;
      event.clipboardData.setData('text/plain', text);
      event.preventDefault();
    };
    container.addEventListener('copy', copy);
    return () => container.removeEventListener('copy', copy);
  }, [container, latest]);
}
