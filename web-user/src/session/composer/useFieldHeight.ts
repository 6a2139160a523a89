import { useLayoutEffect, useRef, type RefObject } from 'react';

const MAX_HEIGHT = 200;

/** Lets the text area grow with its text, in browsers whose styles can't. */
export function useFieldHeight(field: RefObject<HTMLTextAreaElement | null>, text: string): void {
  /** The text at which it had grown to the end. */
  const fullText = useRef<string>(undefined);

  useLayoutEffect(() => {
    const element = field.current;
    if (!element || CSS.supports('field-sizing', 'content')) return;
    // Measuring a long text takes time, and more of it changes nothing.
    if (fullText.current !== undefined && text.startsWith(fullText.current)) return;
    element.style.setProperty('height', 'auto');
    const height = element.scrollHeight;
    element.style.setProperty('height', `${Math.min(height, MAX_HEIGHT)}px`);
    fullText.current = height >= MAX_HEIGHT ? text : undefined;
  }, [field, text]);
}
