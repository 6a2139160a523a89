/*
 * Keeps the previous text in state next to the current one, so that both can be drawn until the
 * animation ends.
 */
import { useState } from 'react';
import { classNames, useReducedMotion } from '#kit/ui/index.ts';
import './RollingNumber.css';

/** A text with numbers. When it changes, the characters that differ roll to the new ones. */
export function RollingNumber({ text }: { text: string }) {
  const isStill = useReducedMotion();
  const [state, setState] = useState<{ text: string; before?: string }>({ text });
  if (state.text !== text) setState({ text, before: state.text });

  const { before } = state;
  // Nothing rolls on the first render, after the animation, or with reduced motion.
  if (before === undefined || isStill) return <span>{text}</span>;

  const rises = Number.parseInt(text, 10) >= Number.parseInt(before, 10);
  return (
    <span onAnimationEnd={() => setState({ text })}>
      <span className="sr-only">{text}</span>
      <span aria-hidden>
        {Array.from(text, (character, index) => {
          // Compared by position: from "9 / 12" to "10 / 12" every character shifts, so all of
          // them roll.
          const old = before[index];
          if (character === old) return character;
          return (
            <span key={index} className={classNames('qd-roll', rises ? 'up' : 'down')}>
              <i>{old}</i>
              <i>{character}</i>
            </span>
          );
        })}
      </span>
    </span>
  );
}
