import { useEffect, useRef, useState, type CSSProperties, type FocusEvent } from 'react';
import { useNavigate } from 'react-router';
import { useLang, useT } from '#kit/text/useT.ts';
import { announce } from '#kit/ui/index.ts';
import './chatMap.css';
import { chatMapTexts as texts } from './chatMapTexts.ts';
import type { ChatTurn } from './chatTurns.ts';
import { CHAT_MAP_PITCH } from './tickPainter.ts';
import { TurnCard } from './TurnCard.tsx';
import { TurnList, turnName } from './TurnList.tsx';
import type { TurnLocator, TurnRange } from './turnLocator.ts';
import { useTickPainter } from './useTickPainter.ts';
import { useTurnBookmarks } from './useTurnBookmarks.ts';

/** The way from a tick to its card leads over a gap. */
const LEAVE_DELAY_MS = 140;

export interface ChatMapProps {
  sessionId: string;
  turns: readonly ChatTurn[];
  locator: TurnLocator;
  scrollElement: HTMLElement;
}

/** Leads to the turns of a chat: a tick for each, beside the transcript. */
export function ChatMap({ sessionId, turns, locator, scrollElement }: ChatMapProps) {
  const t = useT();
  const language = useLang();
  const navigate = useNavigate();
  const { marks, toggle } = useTurnBookmarks(sessionId);
  const map = useRef<HTMLElement>(null);
  const listButton = useRef<HTMLButtonElement>(null);
  /** The turns in view when the list was opened. */
  const [list, setList] = useState<{ range: TurnRange | null } | null>(null);
  const [hovered, setHovered] = useState(-1);
  const { painter, base, inView, ...ticks } = useTickPainter({
    turns,
    marks,
    locator,
    scrollElement,
    hovered,
    onHover: setHovered,
  });

  function hover(index: number): void {
    setHovered(index);
    ticks.point(index);
  }

  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  const stay = () => clearTimeout(leaving.current);
  function leave(): void {
    stay();
    leaving.current = setTimeout(() => hover(-1), LEAVE_DELAY_MS);
  }
  useEffect(() => () => clearTimeout(leaving.current), []);

  function jump(index: number): void {
    hover(-1);
    const { [index]: turn } = turns;
    if (turn?.seq === undefined) return;
    const { seq } = turn;
    if (list) announce(turnName(turn, t, language));
    if (locator.jump(seq)) ticks.holdInView(index);
    // The page then loads the older part of the chat, and goes there.
    else void navigate({ search: `?seq=${seq}` }, { replace: true });
  }

  function closeList(): void {
    setList(null);
    hover(-1);
    listButton.current?.focus();
  }

  function onBlur({ relatedTarget, currentTarget }: FocusEvent): void {
    if (currentTarget.contains(relatedTarget)) return;
    setList(null);
    leave();
  }

  const turn = turns[hovered];
  return (
    <nav
      ref={map}
      className="cm"
      style={{ '--cm-ticks': `${turns.length * CHAT_MAP_PITCH}px` } as CSSProperties}
      aria-label={t(texts.label)}
      onPointerEnter={stay}
      onPointerLeave={leave}
      onFocus={stay}
      onBlur={onBlur}
    >
      {/* Keys reach the turns by the list. */}
      <div
        className="cm-ticks"
        aria-hidden
        onPointerMove={ticks.onPointerMove}
        onPointerLeave={() => ticks.point(-1)}
        onClick={(event) => jump(ticks.indexAtPointer(event))}
      >
        <canvas ref={base} />
        <canvas ref={inView} />
      </div>
      <button
        ref={listButton}
        type="button"
        className="cm-key"
        aria-expanded={list !== null}
        aria-label={t(texts.key, { n: turns.length })}
        onClick={() => setList(list ? null : { range: painter.range() })}
      />
      {list && (
        <TurnList
          turns={turns}
          marks={marks}
          range={list.range}
          onFocus={hover}
          onJump={jump}
          onClose={closeList}
        />
      )}
      {turn && (
        <TurnCard
          turn={turn}
          isMarked={marks.has(turn.key)}
          tickAt={() => painter.centerOf(hovered)}
          map={map}
          onJump={() => jump(hovered)}
          onToggleMark={() => toggle(turn.key)}
        />
      )}
    </nav>
  );
}
