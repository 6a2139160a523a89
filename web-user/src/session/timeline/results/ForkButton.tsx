import { useT } from '#kit/text/useT.ts';
import { disabledClickProps, IconButton } from '#kit/ui/index.ts';
import type { AnswerEnv } from '../rows/rowContexts.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';

export interface Fork {
  blocked: boolean;
  /** What the new chat takes along, or why there can't be one. */
  hint: string;
  onFork: () => void;
}

/** Starts another chat that goes on from here. */
export function ForkButton({ blocked, hint, onFork }: Fork) {
  const t = useT();
  return (
    <IconButton
      size="sm"
      icon="fork"
      label={t(texts.forkHere)}
      tipSub={hint}
      {...disabledClickProps(blocked, onFork)}
    />
  );
}

/** The fork after a turn, where the page offers one. */
export function forkAfter(turn: number | undefined, env: AnswerEnv['fork']): Fork | undefined {
  const point = turn === undefined ? undefined : env?.pointOf(turn);
  if (!env || point === undefined) return undefined;
  const { blocked, hint, onFork } = env;
  return { blocked, hint, onFork: () => onFork(point) };
}
