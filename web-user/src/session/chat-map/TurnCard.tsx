import { useLayoutEffect, useRef, type RefObject } from 'react';
import { useLang, useT } from '#kit/text/useT.ts';
import { AnyText, Icon, IconButton } from '#kit/ui/index.ts';
import { chatMapTexts as texts } from './chatMapTexts.ts';
import { turnAsk, turnReply, type ChatTurn } from './chatTurns.ts';

/** How far above the tick the card begins, and what it keeps free in the window. In pixels. */
const ABOVE_TICK = 22;
/** Above the ticks; the style sheet has the same. */
const CHAT_MAP_PAD = 6;
const FREE_ABOVE = 60;
const FREE_BELOW = 16;

export interface TurnCardProps {
  turn: ChatTurn;
  isMarked: boolean;
  /** Where the turn's tick is among the others, in pixels. */
  tickAt: () => number;
  map: RefObject<HTMLElement | null>;
  onJump: () => void;
  onToggleMark: () => void;
}

/** What a turn was about. */
export function TurnCard({ turn, isMarked, tickAt, map, onJump, onToggleMark }: TurnCardProps) {
  const t = useT();
  const language = useLang();
  const card = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    if (!card.current || !map.current) return;
    const { top } = map.current.getBoundingClientRect();
    const lowest = window.innerHeight - top - card.current.offsetHeight - FREE_BELOW;
    const place = Math.max(
      FREE_ABOVE - top,
      Math.min(tickAt() + CHAT_MAP_PAD - ABOVE_TICK, lowest),
    );
    card.current.style.top = `${place}px`;
  });

  return (
    // Keys reach the turn by the list of turns.
    <div ref={card} className="cm-card" onClick={onJump}>
      <div className="cm-q">
        <span className="cut">
          <AnyText>{turnAsk(turn, language)}</AnyText>
        </span>
        <IconButton
          size="sm"
          icon={<Icon name={isMarked ? 'bookmark-fill' : 'bookmark'} size={14} />}
          label={t(isMarked ? texts.unmark : texts.mark)}
          pressed={isMarked}
          onClick={(event) => {
            event.stopPropagation();
            onToggleMark();
          }}
        />
      </div>
      <p data-state={turn.state}>
        <AnyText>{turnReply(turn, language)}</AnyText>
      </p>
    </div>
  );
}
