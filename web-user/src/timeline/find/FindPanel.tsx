/*
 * Draws the find bar of a transcript and moves through its matches. The query belongs to the
 * caller; trimmed, it goes to useMatches, and useCurrentMatch picks one match from the result.
 * useMatchInView then reveals the row of that match and paints the matches in the page. The user's
 * choice is kept as an id built from the row's key, so a new list of matches doesn't lose it when
 * rows shift.
 */
import { useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { isComposing } from '../../text/composing.ts';
import { useT } from '../../text/useT.ts';
import { useLatest } from '../../ui/index.ts';
import { timelineBaseTexts as texts } from '../timelineBaseTexts.ts';
import { MAX_MATCHES, type FindMatch } from './findMatches.ts';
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
  const { position, current, go, goToFirst } = useCurrentMatch(target, matches);
  useMatchInView(target, query, matches, current);

  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    // The focus waits for the next frame, and the cleanup cancels it if the panel goes before.
    // With the text selected, the next key replaces the old query.
    const frame = requestAnimationFrame(() => {
      input.current?.focus({ preventScroll: true });
      input.current?.select();
    });
    return () => cancelAnimationFrame(frame);
  }, [focusRequest]);

  function onKeyDown(event: KeyboardEvent): void {
    if (isComposing(event.nativeEvent)) return;
    // Enter on a button has to press that button, so it steps only from the input. Other keys
    // return early and keep their usual effect.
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
            // A new query starts at its first match, not at the place of the old choice.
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
function useCurrentMatch({ keys }: FindTarget, matches: readonly FindMatch[]) {
  const idOf = (match: FindMatch) => matchId(keys, match);
  const [chosen, setChosen] = useState<{ id: string; position: number }>();

  // Without a choice the first match is current. A chosen match that is gone gives -1, and its old
  // position is used, at most the last one: position 4 with 3 matches left becomes 2. In an empty
  // list `current` is undefined.
  const found = chosen ? matches.findIndex((match) => idOf(match) === chosen.id) : 0;
  const position = found === -1 ? Math.min(chosen?.position ?? 0, matches.length - 1) : found;
  return {
    position,
    current: matches[position],
    goToFirst: () => setChosen(undefined),
    go: (step: 1 | -1) => {
      // Wraps at both ends: of 5 matches, -1 from position 0 gives 4, and 1 from position 4 gives
      // 0. Enter can also come without matches; the remainder is then NaN, no match is found and
      // the choice stays.
      const next = (position + step + matches.length) % matches.length;
      const match = matches[next];
      if (match) setChosen({ id: idOf(match), position: next });
    },
  };
}

/** Brings the current match into view, and paints all that are in the page. */
function useMatchInView(
  target: FindTarget,
  query: string,
  matches: readonly FindMatch[],
  current: FindMatch | undefined,
): void {
  const { container, keys } = target;
  const latest = useLatest({ target, current });
  const [paint] = useState(createFindPaint);
  const currentId = current && matchId(keys, current);

  // Depends on the id, not on the match or its index, so rows that only shift the match don't
  // scroll the list again. A new query does, even with the same id.
  useEffect(() => {
    const { target: list, current: match } = latest.current;
    if (currentId !== undefined && match) list.reveal(match.index);
  }, [latest, currentId, query]);

  useEffect(() => {
    const repaint = () => paint.paint(container, query, latest.current.current);
    // The list needs a frame to bring rows into the page.
    let frame = requestAnimationFrame(() => {
      // Both frames share one variable, so a scroll or the cleanup cancels whichever is pending.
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
  }, [paint, container, latest, query, matches, currentId]);

  // Returns `clear` as the cleanup: the paint goes with the panel, not between two repaints.
  useEffect(() => paint.clear, [paint]);
}

/** Names a match while the rows around it come and go. */
function matchId(keys: readonly string[], { index, occurrence }: FindMatch): string {
  return `${occurrence}:${keys[index]}`;
}
