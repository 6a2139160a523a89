import { useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { flushSync } from 'react-dom';
import { Button, type ButtonProps } from '../Button.tsx';
import { holdPresses } from '../guardPresses.ts';
import { prefersReducedMotion } from '../motion/motion.ts';

export interface ConsentButtonProps extends Omit<ButtonProps, 'variant' | 'onClick' | 'ref'> {
  onClick: () => void;
}

/** Agrees to what its dialog says, once the end of that was in view. Pressed before, it leads on there. */
export function ConsentButton({ onClick, ...rest }: ConsentButtonProps) {
  const button = useRef<HTMLButtonElement>(null);
  const isRead = useIsRead(button);

  function press(): void {
    const text = textAround(button.current);
    if (isRead || !text || isAtEnd(text)) return onClick();
    const behavior = prefersReducedMotion() ? 'instant' : 'smooth';
    text.scrollBy({ top: text.clientHeight - LINES_KEPT_PX, behavior });
  }
  const isHeld = !isRead || undefined;
  return <Button {...rest} ref={button} variant="primary" aria-disabled={isHeld} onClick={press} />;
}

/** Of the text that was in view, so that the eye finds its place again. */
const LINES_KEPT_PX = 48;
/** Scrolling may end on parts of a pixel, and below the last line is some room. */
const END_PX = 8;

function useIsRead(button: RefObject<HTMLElement | null>): boolean {
  const [isRead, setIsRead] = useState(false);
  useLayoutEffect(() => {
    const text = textAround(button.current);
    if (isRead || !text) return undefined;
    const look = () => {
      if (isAtEnd(text)) flushSync(() => setIsRead(true));
    };
    const scroll = () => {
      look();
      // Who has just come there hasn't read it yet.
      if (isAtEnd(text) && button.current) holdPresses(button.current);
    };
    // Its size is known once the dialog is open.
    const size = new ResizeObserver(look);
    size.observe(text);
    text.addEventListener('scroll', scroll);
    return () => {
      size.disconnect();
      text.removeEventListener('scroll', scroll);
    };
  }, [button, isRead]);
  return isRead;
}

function textAround(button: HTMLElement | null): Element | null | undefined {
  return button?.closest('dialog')?.querySelector('.sheet-bd');
}

function isAtEnd({ scrollTop, clientHeight, scrollHeight }: Element): boolean {
  return clientHeight > 0 && scrollTop + clientHeight >= scrollHeight - END_PX;
}
