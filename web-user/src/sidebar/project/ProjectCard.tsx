/*
 * Puts its children in a card in the body, beside a sidebar row, and calls `onHide` when it should
 * go: on navigation, Escape, a resize, or a scroll or press outside it. It has no open state of
 * its own, so it stays until its owner unmounts it.
 */
import { useEffect, useLayoutEffect, useRef, type ReactNode, type RefObject } from 'react';
import { createPortal } from 'react-dom';
import { useLocation } from 'react-router';
import { closeByEscape, showInTopLayer, useLatest } from '#kit/ui/index.ts';
import { placeSideCard } from '../side-card/placeSideCard.ts';
import type { useHoverCard } from './useHoverCard.ts';

export interface ProjectCardProps {
  label: string;
  /** It stands beside the sidebar, next to this row. */
  row: RefObject<HTMLElement | null>;
  hover: ReturnType<typeof useHoverCard>['hover'];
  onHide: () => void;
  children: ReactNode;
}

export function ProjectCard({ label, row, hover, onHide, children }: ProjectCardProps) {
  const card = useRef<HTMLDivElement>(null);
  const { key } = useLocation();
  // The key from the time of mounting. The router gives each navigation a new one, so even going
  // to the same path hides the card, while mounting alone doesn't.
  const firstKey = useRef(key);
  // Called through `current`, so the listeners needn't be set up again for a new `onHide`.
  const hide = useLatest(onHide);

  useLayoutEffect(() => {
    if (card.current) showInTopLayer(card.current);
  }, []);
  // After each change of what it holds, too.
  useLayoutEffect(() => {
    if (card.current && row.current) placeSideCard(card.current, row.current);
  });

  useEffect(() => {
    if (key !== firstKey.current) hide.current();
  }, [key, hide]);
  useEffect(() => {
    const close = () => hide.current();
    // Scrolling or pressing within the card leaves it open.
    function closeFromOutside({ target }: Event): void {
      if (!card.current?.contains(target as Node)) close();
    }
    const undoEscape = closeByEscape(close);
    window.addEventListener('resize', close);
    // Scroll events of elements don't bubble, so the document hears those of an inner list only in
    // the capture phase. Removing the listener needs the same `true`.
    document.addEventListener('scroll', closeFromOutside, true);
    document.addEventListener('pointerdown', closeFromOutside, true);
    return () => {
      undoEscape();
      window.removeEventListener('resize', close);
      document.removeEventListener('scroll', closeFromOutside, true);
      document.removeEventListener('pointerdown', closeFromOutside, true);
    };
  }, [hide]);

  return createPortal(
    <div ref={card} className="sb-card" role="group" aria-label={label} {...hover}>
      {children}
    </div>,
    document.body,
  );
}
