import { useEffect, useRef, type KeyboardEvent } from 'react';
import type { Language } from '@qd/core/text.ts';
import { useLang, useT, type Translate } from '#kit/text/useT.ts';
import { closeByEscape, useLatest } from '#kit/ui/index.ts';
import { chatMapTexts as texts } from './chatMapTexts.ts';
import { turnAsk, type ChatTurn } from './chatTurns.ts';
import type { TurnRange } from './turnLocator.ts';

/** Of a question, in its button's name. */
const ASK_LABEL_MAX = 60;

export interface TurnListProps {
  turns: readonly ChatTurn[];
  marks: ReadonlySet<string>;
  /** The turns in view when it opened. */
  range: TurnRange | null;
  onFocus: (index: number) => void;
  onJump: (index: number) => void;
  onClose: () => void;
}

/** The turns as a list of buttons, for keyboard and screen reader. The map shows which one has the focus. */
export function TurnList(props: TurnListProps) {
  const { turns, marks, range, onFocus, onJump } = props;
  const t = useT();
  const language = useLang();
  const list = useRef<HTMLUListElement>(null);
  const firstFocus = useRef(range?.[0] ?? turns.length - 1);
  useEffect(() => focusTurn(list.current, firstFocus.current), []);
  const close = useLatest(props.onClose);
  useEffect(() => closeByEscape(() => close.current()), [close]);

  function moveFocus(event: KeyboardEvent, index: number): void {
    const target = { ArrowDown: index + 1, ArrowUp: index - 1, Home: 0, End: Infinity }[event.key];
    if (target === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    focusTurn(list.current, target);
  }

  return (
    <ul ref={list} className="sr-only" aria-label={t(texts.rounds)}>
      {turns.map((turn, index) => {
        const notes = [
          marks.has(turn.key) && t(texts.bookmarked),
          turn.state === 'wait' && t(texts.waitingMark),
        ];
        const isInView = range !== null && index >= range[0] && index <= range[1];
        return (
          <li key={turn.key}>
            <button
              type="button"
              aria-current={isInView || undefined}
              onFocus={() => onFocus(index)}
              onKeyDown={(event) => moveFocus(event, index)}
              onClick={() => onJump(index)}
            >
              {turnName(turn, t, language)}
              {notes.filter(Boolean).join('')}
            </button>
          </li>
        );
      })}
    </ul>
  );
}

export function turnName(turn: ChatTurn, t: Translate, language: Language): string {
  return t(texts.tick, { n: turn.n, ask: turnAsk(turn, language).slice(0, ASK_LABEL_MAX) });
}

/** The nearest one for a place beyond the ends. */
function focusTurn(list: HTMLElement | null, index: number): void {
  const buttons = list?.querySelectorAll('button') ?? [];
  buttons[Math.max(0, Math.min(index, buttons.length - 1))]?.focus({ preventScroll: true });
}
