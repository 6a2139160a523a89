import { useEffect, useState, type RefObject } from 'react';
import { createPortal } from 'react-dom';
import {
  DelegatedCopyButton,
  useCoarsePointer,
  useDelegatedCopy,
  useRefElement,
  type CopyWriter,
} from '../../ui/index.ts';

export interface CodeCopyButtonProps {
  /** Holds the code blocks, in a `CodeFrame` each. */
  container: RefObject<HTMLElement | null>;
  copy?: CopyWriter;
}

/**
 * One copy button for all code in a container. It goes where the pointer or the keyboard is. A finger is
 * nowhere before it presses: there, each block has its own.
 */
export function CodeCopyButton({ container, copy }: CodeCopyButtonProps) {
  const block = useCurrentBlock(useRefElement(container));
  useDelegatedCopy(container, { copy, text: codeFor });
  const isTouch = useCoarsePointer();
  return block && !isTouch && createPortal(<CodeCopy />, block);
}

export function CodeCopy() {
  return <DelegatedCopyButton size="sm" className="md-code-cp qd-cpb--fade" />;
}

function codeFor(button: HTMLButtonElement): string | null | undefined {
  if (!button.classList.contains('md-code-cp')) return undefined;
  return blockAround(button)?.querySelector(':scope > pre')?.textContent;
}

function useCurrentBlock(container: HTMLElement | null): HTMLElement | null {
  const [block, setBlock] = useState<HTMLElement | null>(null);

  useEffect(() => {
    if (!container) return undefined;
    const listening = new AbortController();
    const { signal } = listening;
    let isByKeyboard = false;

    const noteInput = (event: Event) => {
      isByKeyboard = event.type === 'keydown';
    };
    document.addEventListener('keydown', noteInput, { signal, capture: true });
    document.addEventListener('pointerdown', noteInput, { signal, capture: true });

    container.addEventListener('focusin', ({ target }) => setBlock(blockAround(target)), {
      signal,
    });
    const followPointer = ({ target }: Event) =>
      setBlock((current) => {
        // A pointer that only lies there must not take the button from the keyboard.
        const isInUse = isByKeyboard && current?.contains(document.activeElement);
        return isInUse ? current : blockAround(target);
      });
    container.addEventListener('pointerover', followPointer, { signal });

    return () => {
      listening.abort();
      setBlock(null);
    };
  }, [container]);

  return block;
}

function blockAround(target: EventTarget | null): HTMLElement | null {
  const block =
    target instanceof Element ? target.closest<HTMLElement>('.md-code[data-copy]') : null;
  // What agents write as HTML may look like a block, but isn't one.
  return block?.closest('.md-html') ? null : block;
}
