import {
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type MouseEvent,
  type PointerEvent,
} from 'react';
import { useLatest } from '#kit/ui/index.ts';
import type { ChatTurn } from './chatTurns.ts';
import { createTickPainter } from './tickPainter.ts';
import type { TurnLocator } from './turnLocator.ts';

/** A turn counts as in view for so long after a jump to it, while the list may still move. */
const JUMP_HOLD_MS = 1200;

export interface TickPainterOptions {
  turns: readonly ChatTurn[];
  marks: ReadonlySet<string>;
  locator: TurnLocator;
  scrollElement: HTMLElement;
  /** The turn whose card is open, or -1. */
  hovered: number;
  /** The pointer has come to another turn. */
  onHover: (index: number) => void;
}

/**
 * Keeps the ticks in line with turns, transcript and pointer. Scrolling and moving the pointer draw no
 * more than the ticks.
 */
export function useTickPainter(options: TickPainterOptions) {
  const { turns, marks, locator, scrollElement } = options;
  const latest = useLatest(options);
  const [painter] = useState(createTickPainter);
  const base = useRef<HTMLCanvasElement>(null);
  const inView = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(
    () =>
      base.current && inView.current ? painter.attach(base.current, inView.current) : undefined,
    [painter],
  );

  const looks = turns.map(({ key, state }) =>
    state === 'wait' ? 'w' : marks.has(key) ? 'm' : '.',
  );
  const tickLooks = looks.join('');
  useLayoutEffect(() => {
    const ticks = tickLooks.split('').map((look) => ({
      isWaiting: look === 'w',
      isMarked: look === 'm',
    }));
    painter.setTicks(ticks);
  }, [painter, tickLooks]);

  const jumped = useRef({ index: -1, untilMs: 0 });
  const seqs = useMemo(() => turns.map(({ seq }) => seq), [turns]);
  useEffect(() => {
    let frame = 0;
    function measure(): void {
      const range = locator.measure(seqs);
      const { index, untilMs } = jumped.current;
      const isHeld = performance.now() < untilMs;
      const [first, last] = range ?? [index, index];
      painter.setRange(isHeld ? [Math.min(first, index), Math.max(last, index)] : range);
    }
    const onScroll = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    };
    // The list places its rows first.
    onScroll();
    scrollElement.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      cancelAnimationFrame(frame);
      scrollElement.removeEventListener('scroll', onScroll);
    };
  }, [painter, locator, scrollElement, seqs]);

  const pointerFrame = useRef(0);
  useEffect(() => () => cancelAnimationFrame(pointerFrame.current), []);
  const yOf = (clientY: number) => clientY - (base.current?.getBoundingClientRect().top ?? 0);

  return {
    painter,
    base,
    inView,
    indexAtPointer: ({ clientY }: MouseEvent) => painter.indexAt(yOf(clientY)),
    onPointerMove: ({ clientY }: PointerEvent): void => {
      cancelAnimationFrame(pointerFrame.current);
      pointerFrame.current = requestAnimationFrame(() => {
        const y = yOf(clientY);
        const index = painter.indexAt(y);
        painter.setPointer({ y, index });
        const { hovered, onHover } = latest.current;
        if (index !== -1 && index !== hovered) onHover(index);
      });
    },
    /** Shows the ticks at rest, or a turn as if the pointer were there. */
    point(index: number): void {
      cancelAnimationFrame(pointerFrame.current);
      painter.setPointer(index === -1 ? null : { y: painter.centerOf(index), index });
    },
    holdInView(index: number): void {
      jumped.current = { index, untilMs: performance.now() + JUMP_HOLD_MS };
      painter.setRange([index, index]);
    },
  };
}
