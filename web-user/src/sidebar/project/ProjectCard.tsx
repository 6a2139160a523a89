import { useEffect, useLayoutEffect, useRef, type ReactNode, type RefObject } from 'react';
import { createPortal } from 'react-dom';
import { useLocation } from 'react-router';
import { closeByEscape, showInTopLayer, useLatest } from '#kit/ui/index.ts';
import type { useHoverCard } from './useHoverCard.ts';
import './project.css';

/** Between the card and what stands around it, in pixels. */
const MARGIN = 8;
const ABOVE_ROW = 6;
/** Where the sidebar usually ends. */
const USUAL_RIGHT = 256;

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
  const firstKey = useRef(key);
  const hide = useLatest(onHide);

  useLayoutEffect(() => {
    if (card.current) showInTopLayer(card.current);
  }, []);
  // After each change of what it holds, too.
  useLayoutEffect(() => {
    if (card.current && row.current) place(card.current, row.current);
  });

  useEffect(() => {
    if (key !== firstKey.current) hide.current();
  }, [key, hide]);
  useEffect(() => {
    const close = () => hide.current();
    function closeFromOutside({ target }: Event): void {
      if (!card.current?.contains(target as Node)) close();
    }
    const undoEscape = closeByEscape(close);
    window.addEventListener('resize', close);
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

function place(card: HTMLElement, row: HTMLElement): void {
  const sidebar = row.closest('.qd-side, .nr-side');
  const right = sidebar?.getBoundingClientRect().right ?? USUAL_RIGHT;
  card.style.maxWidth = `calc(100vw - ${right + 2 * MARGIN}px)`;
  const lowest = window.innerHeight - card.offsetHeight - MARGIN;
  const top = Math.min(row.getBoundingClientRect().top - ABOVE_ROW, lowest);
  card.style.left = `${right + MARGIN}px`;
  card.style.top = `${Math.max(MARGIN, top)}px`;
}
