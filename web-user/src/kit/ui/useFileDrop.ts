import { useEffect, useState, type RefObject } from 'react';
import { useLatest } from './useLatest.ts';
import { useRefElement } from './useRefElement.ts';

export interface FileDropOptions {
  /** Of a folder `files` tells no more than its name. What is in it, `items` tell during the call. */
  onFiles: (files: File[], items: DataTransferItemList) => void;
  disabled?: boolean;
}

/**
 * Takes files that are dropped on an element. While one such element exists, files dropped beside it
 * do nothing; otherwise the browser would leave the page to open them.
 */
export function useFileDrop(
  target: RefObject<HTMLElement | null>,
  { onFiles, disabled = false }: FileDropOptions,
): { over: boolean } {
  const [over, setOver] = useState(false);
  const element = useRefElement(target);
  const latestOnFiles = useLatest(onFiles);

  useEffect(() => {
    if (!element || disabled) return undefined;
    // Every child that the pointer enters sends an event of its own.
    let entered = 0;

    function count(now: number): void {
      entered = Math.max(0, now);
      setOver(entered > 0);
    }
    const reset = () => count(0);

    const handlers = {
      dragenter(event: DragEvent) {
        event.preventDefault();
        count(entered + 1);
      },
      dragover(event: DragEvent) {
        event.preventDefault();
        if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy';
      },
      dragleave() {
        count(entered - 1);
      },
      drop(event: DragEvent) {
        event.preventDefault();
        reset();
        const { files, items } = event.dataTransfer ?? {};
        if (files?.length && items) latestOnFiles.current([...files], items);
      },
    };

    element.setAttribute(TARGET, 'on');
    const undoGuard = guardPage();
    const undo = listen(element, handlers);
    window.addEventListener('dragend', reset);
    window.addEventListener('drop', reset);
    return () => {
      element.removeAttribute(TARGET);
      undoGuard();
      undo();
      window.removeEventListener('dragend', reset);
      window.removeEventListener('drop', reset);
      reset();
    };
  }, [element, disabled, latestOnFiles]);

  return { over };
}

const TARGET = 'data-file-drop';
let targets = 0;
let undoPageListeners: (() => void) | undefined;

function guardPage(): () => void {
  targets += 1;
  undoPageListeners ??= listen(document, {
    dragover(event) {
      event.preventDefault();
      const isOverTarget =
        event.target instanceof Element && event.target.closest(`[${TARGET}=on]`);
      if (!isOverTarget && event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    },
    drop(event) {
      event.preventDefault();
    },
  });
  return () => {
    targets -= 1;
    if (targets > 0) return;
    undoPageListeners?.();
    undoPageListeners = undefined;
  };
}

/** Listens to drags of files alone. Texts and links are left to the page. */
function listen(
  node: HTMLElement | Document,
  handlers: Record<string, (event: DragEvent) => void>,
): () => void {
  const listeners = Object.entries(handlers).map(([type, handle]) => {
    const listener = (event: Event) => {
      const drag = event as DragEvent;
      if (drag.dataTransfer?.types.includes('Files')) handle(drag);
    };
    node.addEventListener(type, listener);
    return { type, listener };
  });
  return () => {
    for (const { type, listener } of listeners) node.removeEventListener(type, listener);
  };
}
