import { useEffect, useRef, type RefObject } from 'react';
import { isFocusLost, lendFocus } from '#kit/ui/index.ts';
import { isChatPage } from './shellNav.ts';

/**
 * A button that leads to another page goes with its own. The new page gets the focus then, so that
 * the next key begins there. Chats have a place for it themselves.
 */
export function useFocusInNewPage(frame: RefObject<HTMLElement | null>, path: string): void {
  const shown = useRef(path);
  useEffect(() => {
    if (shown.current === path) return;
    shown.current = path;
    const page = frame.current?.querySelector('main');
    if (page && !isChatPage(path) && isFocusLost()) lendFocus(page);
  }, [frame, path]);
}
