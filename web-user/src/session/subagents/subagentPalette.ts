import { formatMessage, type Language } from '@qd/core/text.ts';
import { subagentTexts as texts } from './subagentTexts.ts';

/** The colours of subagents, in the order in which a session gives them out. */
export const SUBAGENT_PALETTE = ['coral', 'lagoon', 'iris', 'lime', 'amber', 'sky'] as const;

export type SubagentColor = (typeof SUBAGENT_PALETTE)[number];

export interface SubagentFace {
  pal: SubagentColor;
  /** After its colour, with a number from the second round on: "Coral 2". */
  name: string;
}

/** `order` counts from 1. */
export function subagentPalette(order: number, language: Language): SubagentFace {
  const index = Math.max(0, Math.floor(order) - 1);
  const pal = SUBAGENT_PALETTE[index % SUBAGENT_PALETTE.length]!;
  const round = Math.floor(index / SUBAGENT_PALETTE.length) + 1;
  const name = formatMessage(texts[pal], language);
  return { pal, name: round > 1 ? `${name} ${round}` : name };
}
