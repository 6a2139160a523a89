import { useEffect, useState } from 'react';
import { rowAround } from '../find/selectedRowsText.ts';

/**
 * The key of the row that has the focus, or had it last. It must stay in the page, or the focus would
 * be lost when the row scrolls away, and no key would scroll any further.
 */
export function useFocusedRow(container: HTMLElement): string | undefined {
  const [rowKey, setRowKey] = useState<string>();

  useEffect(() => {
    function follow({ target }: FocusEvent): void {
      // The dialog may be the row's own, and would go with it.
      if (target instanceof Element && target.closest('dialog')) return;
      setRowKey(rowAround(target as Node, container)?.dataset.key);
    }
    document.addEventListener('focusin', follow);
    return () => document.removeEventListener('focusin', follow);
  }, [container]);

  return rowKey;
}
