import { useEffect, useLayoutEffect, useRef, type RefObject } from 'react';

/**
 * Lets the steps of a dialog follow each other calmly. What was pressed last goes away with its
 * step, so the focus goes on to the main action of the next one, unless the user has moved it. A
 * step that passes by itself is as high as the one before.
 */
export function useDialogSteps(step: string, isPassing: boolean): RefObject<HTMLDivElement | null> {
  const body = useRef<HTMLDivElement>(null);
  const lastHeight = useRef(0);

  useLayoutEffect(() => {
    const element = body.current;
    if (!element) return;
    element.style.minHeight = isPassing ? `${lastHeight.current}px` : '';
    lastHeight.current = element.offsetHeight;
  });

  useEffect(() => {
    const dialog = body.current?.closest('dialog');
    const { activeElement } = document;
    if (!dialog || (activeElement !== dialog && dialog.contains(activeElement))) return;
    const next = dialog.querySelector<HTMLElement>('.qd-btn--primary:not(:disabled)');
    (next ?? dialog).focus();
  }, [step]);

  return body;
}
