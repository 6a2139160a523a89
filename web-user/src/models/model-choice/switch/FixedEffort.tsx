import type { EffortLevel } from '@qd/contracts/common.ts';
import type { ReactNode } from 'react';
import { EffortLabel } from '../EffortLabel.tsx';
import { effortStyle } from '../effortLevels.ts';

export interface FixedEffortProps {
  harness: string;
  model?: string;
  effort: EffortLevel;
  /** Why it can't be changed. */
  tip?: string;
  tail?: ReactNode;
}

/** The effort of a task, to read alone. */
export function FixedEffort({ harness, model, effort, tip, tail }: FixedEffortProps) {
  return (
    <span className="qd-chip effort-chip is-fixed" data-tip={tip}>
      <EffortLabel effort={effort} style={effortStyle(model, harness)} model={model} tail={tail} />
    </span>
  );
}
