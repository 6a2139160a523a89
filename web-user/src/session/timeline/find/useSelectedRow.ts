import { useEffect, useState } from 'react';
import { rowAround } from './selectedRowsText.ts';

/**
 * The key of the row in which a selection began. It must stay in the page, or the selection would end
 * when the row scrolls away.
 */
export function useSelectedRow(container: HTMLElement): string | undefined {
  const [rowKey, setRowKey] = useState<string>();

  useEffect(() => {
    const follow = () => {
      const selection = getSelection();
      const start = selection?.isCollapsed === false ? selection.anchorNode : null;
      setRowKey(rowAround(start, container)?.dataset.key);
    };
    document.addEventListener('selectionchange', follow);
    return () => document.removeEventListener('selectionchange', follow);
  }, [container]);

  return rowKey;
}
