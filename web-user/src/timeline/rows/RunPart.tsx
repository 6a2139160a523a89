import type { ReactNode } from 'react';
import './rows.css';

export interface RunPartProps {
  kind: 'act' | 'think' | 'plan' | 'live';
  /** Its text is still arriving. */
  streaming?: boolean;
  children: ReactNode;
}

/** One part of what the agent does between the user's message and its answer. */
export function RunPart({ kind, streaming, children }: RunPartProps) {
  return (
    <div className="ar tl-run" data-streaming={streaming ? '' : undefined}>
      <div className={`ar-e ar-e-${kind}`}>{children}</div>
    </div>
  );
}
