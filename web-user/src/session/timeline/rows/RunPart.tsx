import type { ReactNode } from 'react';
import type { TurnPhase } from '#app/sessions/index.ts';
import './rows.css';

export interface RunPartProps {
  kind: 'act' | 'think' | 'plan' | 'live';
  /** Its text is still arriving. */
  streaming?: boolean;
  state?: TurnPhase;
  children: ReactNode;
}

/** One part of what the agent does between the user's message and its answer. */
export function RunPart({ kind, streaming, state, children }: RunPartProps) {
  return (
    <div className="ar tl-run" data-streaming={streaming ? '' : undefined} data-state={state}>
      <div className={`ar-e ar-e-${kind}`}>{children}</div>
    </div>
  );
}
