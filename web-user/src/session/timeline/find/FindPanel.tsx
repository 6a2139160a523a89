import { useEffect, useMemo, useRef, useState, type KeyboardEvent } from 'react';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { useLatest } from '#kit/ui/index.ts';
import { timelineBaseTexts as texts } from '../timelineBaseTexts.ts';
import { isSameMatch, MAX_MATCHES, type FindMatch } from './findMatches.ts';
import './FindPanel.css';
import { createFindPaint } from './findPaint.ts';
import type { FindTarget } from './findTarget.ts';
import { useMatches } from './useMatches.ts';

export interface FindPanelProps {
  target: FindTarget;
  query: string;
  setQuery: (query: string) => void;
  /** Another number asks for the input once more. */
  focusRequest: number;
  partialHistory: boolean;
  onClose: () => void;
}

export function FindPanel({
  target,
  query: typed,
  setQuery,
  focusRequest,
  partialHistory,
  onClose,
}: FindPanelProps) {
  const t = useT();
  const query = typed.trim();
  const { matches, isComplete } = useMatches(target, query);
  const { position, current, chosen, go, goToFirst } = useCurrentMatch(matches);
  useMatchInView({ target, query, matches, current, chosen });

  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      input.current?.focus({ preventScroll: true });
      input.current?.select();
    });
    return () => cancelAnimationFrame(frame);
  }, [focusRequest]);

  function onKeyDown(event: KeyboardEvent): void {
    if (isComposing(event.nativeEvent)) return;
    if (event.key === 'Escape') onClose();
    else if (event.key === 'Enter' && event.target === input.current) go(event.shiftKey ? -1 : 1);
    else return;
    // Escape has another meaning for the page around.
    event.preventDefault();
    event.stopPropagation();
  }

  const label = t(partialHistory ? texts.findLoaded : texts.find);
  const isEmpty = matches.length === 0;
  return (
    <div className="tl-find-host">
      <div className="tl-find" role="search" onKeyDown={onKeyDown}>
        <input
          ref={input}
          className="tl-find-input"
          aria-label={label}
          placeholder={label}
          value={typed}
          onChange={({ target: { value } }) => {
            setQuery(value);
            goToFirst();
          }}
        />
        <span className="tl-find-count" aria-live="polite">
          {!isEmpty &&
            `${position + 1}/${matches.length}${matches.length === MAX_MATCHES ? '+' : ''}`}
          {isEmpty && isComplete && t(partialHistory ? texts.noResultsLoaded : texts.noResults)}
        </span>
        <button
          type="button"
          className="tl-find-btn"
          aria-label={t(texts.prev)}
          disabled={isEmpty}
          onClick={() => go(-1)}
        >
          ↑
        </button>
        <button
          type="button"
          className="tl-find-btn"
          aria-label={t(texts.next)}
          disabled={isEmpty}
          onClick={() => go(1)}
        >
          ↓
        </button>
        <button
          type="button"
          className="tl-find-btn"
          aria-label={t(texts.closeFind)}
          onClick={onClose}
        >
          ×
        </button>
      </div>
    </div>
  );
}

/** The match on which the user is. It stays the same while rows come and go around it. */
function useCurrentMatch(matches: readonly FindMatch[]) {
  const [chosen, setChosen] = useState<{ match: FindMatch; position: number }>();
  const choose = (position: number) => {
    const match = matches[position];
    if (match) setChosen({ match, position });
  };
  // The first one too: showing it may load older rows, with matches before it.
  if (!chosen) choose(0);

  const found = chosen ? matches.findIndex((match) => isSameMatch(match, chosen.match)) : -1;
  const position = found === -1 ? Math.min(chosen?.position ?? 0, matches.length - 1) : found;
  return {
    position,
    current: matches[position],
    chosen,
    goToFirst: () => setChosen(undefined),
    go: (step: 1 | -1) => choose((position + step + matches.length) % matches.length),
  };
}

interface MatchInView {
  target: FindTarget;
  query: string;
  matches: readonly FindMatch[];
  current: FindMatch | undefined;
  /** Another object whenever the user chooses, even if it is the same match. */
  chosen: unknown;
}

/** Brings a match into view when it is chosen, and paints all that are in the page. */
function useMatchInView({ target, query, matches, current, chosen }: MatchInView): void {
  const { container, keys, reveal } = target;
  const index = useMemo(() => (current ? keys.indexOf(current.rowKey) : -1), [keys, current]);
  const latest = useLatest({ index, occurrence: current?.occurrence ?? 0, reveal });
  const [paint] = useState(createFindPaint);

  useEffect(() => {
    if (chosen && latest.current.index !== -1) latest.current.reveal(latest.current.index);
  }, [latest, chosen]);

  useEffect(() => {
    const repaint = () => paint.paint(container, query, latest.current);
    // The list needs a frame to bring rows into the page.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(repaint);
    });
    const onScroll = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(repaint);
    };
    container.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      cancelAnimationFrame(frame);
      container.removeEventListener('scroll', onScroll);
    };
  }, [paint, container, latest, query, matches, index, chosen]);

  useEffect(() => paint.clear, [paint]);
}
