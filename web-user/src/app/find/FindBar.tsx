import { useEffect, useState } from 'react';
import { detectOs, PAGE_MARKS } from '#app/shortcuts/index.ts';
import { useLatest } from '#kit/ui/index.ts';
import { FindPanel } from './FindPanel.tsx';
import type { FindTarget } from './findTarget.ts';

export interface FindBarProps {
  target: FindTarget;
  /** Offers finding elsewhere too, such as among the app's commands. Returns the undo. */
  registerFind?: (open: () => void) => () => void;
  /** Only the rows loaded so far can be searched. */
  partialHistory?: boolean;
  /** One of many texts in the page, in which it finds only with the focus inside. */
  isFile?: boolean;
}

/** Finds words in a transcript or a file, also in rows that aren't in the page. Shows nothing until asked. */
export function FindBar(props: FindBarProps) {
  const { target, registerFind, partialHistory = false, isFile = false } = props;
  const { container } = target;
  const [query, setQuery] = useState('');
  /** Counts the requests to find something. */
  const [request, setRequest] = useState({ count: 0, focusedBefore: null as Element | null });
  const isOpen = request.count > 0;

  const open = useLatest(() =>
    setRequest(({ count, focusedBefore }) => ({
      count: count + 1,
      focusedBefore: count > 0 ? focusedBefore : document.activeElement,
    })),
  );
  useEffect(() => registerFind?.(() => open.current()), [registerFind, open]);
  useEffect(() => {
    const openByKey = (event: KeyboardEvent) => {
      if (!isFindKey(event) || !isFor(container, event, isFile)) return;
      event.preventDefault();
      open.current();
    };
    document.addEventListener('keydown', openByKey);
    return () => document.removeEventListener('keydown', openByKey);
  }, [container, open, isFile]);

  if (!isOpen) return null;
  return (
    <FindPanel
      target={target}
      query={query}
      setQuery={setQuery}
      focusRequest={request.count}
      partialHistory={partialHistory}
      isFile={isFile}
      onClose={() => {
        const { focusedBefore } = request;
        setRequest({ count: 0, focusedBefore: null });
        if (focusedBefore instanceof HTMLElement && focusedBefore.isConnected)
          focusedBefore.focus();
      }}
    />
  );
}

function isFindKey({ metaKey, ctrlKey, altKey, shiftKey, code, key }: KeyboardEvent): boolean {
  const isF = code === 'KeyF' || key.toLowerCase() === 'f';
  // On a Mac, Ctrl and F move the cursor.
  const isCommand = metaKey || (ctrlKey && detectOs() !== 'mac');
  return isF && isCommand && !altKey && !shiftKey;
}

/** Of several transcripts on screen only one is meant, also from the message that is written to it. */
function isFor(
  container: HTMLElement,
  { target, defaultPrevented }: KeyboardEvent,
  isFile: boolean,
): boolean {
  if (defaultPrevented || !container.isConnected || container.clientHeight === 0) return false;
  if (target instanceof Element && container.contains(target)) return true;
  if (isFile) return false;
  const isPage = target === document.body || target === document.documentElement;
  if (isPage || target === document) return true;
  if (!(target instanceof Element) || !target.matches('[data-kb="composer"]')) return false;
  return target.closest(`[${PAGE_MARKS.pane}]`)?.contains(container) === true;
}
