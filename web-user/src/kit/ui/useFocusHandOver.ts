import { useLayoutEffect, useRef, type FocusEvent } from 'react';
import { isFocusLost } from './writing.ts';
import { lendFocus } from './lendFocus.ts';

/**
 * An answered card takes its buttons with it, and the focus. The record that comes in its place takes
 * the focus over, so that the keys pressed next mean nothing.
 */
export function useFocusHandOver(isRecord: boolean) {
  const recordRef = useRef<HTMLDivElement>(null);
  const isInside = useRef(false);

  useLayoutEffect(() => {
    const record = recordRef.current;
    if (!isRecord || !record || !isInside.current) return;
    isInside.current = false;
    if (isFocusLost()) lendFocus(record);
  }, [isRecord]);

  return {
    recordRef,
    onFocus: () => {
      isInside.current = true;
    },
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
      isInside.current = currentTarget.contains(relatedTarget);
    },
  };
}
