import { useCallback, useEffect, useLayoutEffect, useRef, useState, type RefObject } from 'react';

export interface Caret {
  /** 0 unless the user is writing a text that begins with a slash. */
  position: number;
  /** To be called when the text has changed. */
  read: () => void;
  /** Puts the caret there once the new text is drawn. */
  moveTo: (position: number) => void;
}

/** Where the caret stands while the user may be typing a command. */
export function useCaret(field: RefObject<HTMLTextAreaElement | null>): Caret {
  const [position, setPosition] = useState(0);
  const wanted = useRef<number>(undefined);

  const read = useCallback(() => {
    const element = field.current;
    const isWriting = element !== null && element === document.activeElement;
    setPosition(isWriting && element.value.startsWith('/') ? element.selectionStart : 0);
  }, [field]);

  useEffect(() => {
    document.addEventListener('selectionchange', read);
    return () => document.removeEventListener('selectionchange', read);
  }, [read]);

  // The browser puts it before a text that the field appears with.
  useLayoutEffect(() => {
    const length = field.current?.value.length ?? 0;
    field.current?.setSelectionRange(length, length);
  }, [field]);

  useLayoutEffect(() => {
    if (wanted.current === undefined) return;
    field.current?.setSelectionRange(wanted.current, wanted.current);
    wanted.current = undefined;
  });

  const moveTo = useCallback((target: number) => {
    wanted.current = target;
    setPosition(target);
  }, []);
  return { position, read, moveTo };
}
