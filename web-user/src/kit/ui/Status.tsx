import { useEffect, useRef, type HTMLAttributes, type Ref } from 'react';
import { announce } from './announce.ts';

export interface StatusProps extends HTMLAttributes<HTMLElement> {
  /** Its element, by default a paragraph. */
  as?: 'p' | 'div' | 'span' | 'small' | 'b' | 'section';
  /** Something went wrong. Browsers say that at once, and by themselves. */
  isAlert?: boolean;
  /** It loads, which is no news unless it takes long. */
  isLoading?: boolean;
  ref?: Ref<HTMLElement>;
}

const LONG_MS = 1000;

/**
 * What became of a search, for instance, or what is being waited for. It is also said, when it comes and
 * whenever its words change, unless they have gone before that.
 */
export function Status({ as = 'p', isAlert = false, isLoading, ref, ...rest }: StatusProps) {
  const element = useRef<HTMLElement>(null);
  const said = useRef<{ text: string; undo: () => void }>(undefined);
  useEffect(() => {
    const { current } = element;
    const text = current?.ariaLabel ?? current?.textContent ?? '';
    if (isAlert || !current || text === (said.current?.text ?? '')) return;
    said.current?.undo();
    let undo = () => clearTimeout(timer);
    const timer = setTimeout(
      () => {
        // The words of a title and its line stand apart.
        undo = announce(current.ariaLabel ?? current.innerText);
      },
      isLoading ? LONG_MS : 0,
    );
    said.current = { text, undo: () => undo() };
  });
  useEffect(
    () => () => {
      said.current?.undo();
      said.current = undefined;
    },
    [],
  );

  const Element = as as 'p';
  return (
    <Element
      {...rest}
      ref={(node) => {
        element.current = node;
        if (typeof ref === 'function') return ref(node);
        if (ref) ref.current = node;
        return undefined;
      }}
      role={isAlert ? 'alert' : 'status'}
      // By itself, it would be read out only when it had been there before its words.
      aria-live={isAlert ? undefined : 'off'}
    />
  );
}
