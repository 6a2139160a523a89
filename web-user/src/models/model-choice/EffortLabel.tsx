import type { EffortLevel } from '@qd/contracts/common.ts';
import type { ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import './EffortLabel.css';
import { effortLabel, type EffortStyle } from './effortLevels.ts';

export interface EffortLabelProps {
  effort: EffortLevel;
  style: EffortStyle;
  model?: string;
  /** The task is split into subtasks besides. */
  hasUltracode?: boolean;
  /** Whether it opens something, or is fixed. */
  tail?: ReactNode;
}

/** The face of a chip that names how long a model thinks. It stands inside a button or a group. */
export function EffortLabel({ effort, style, model, hasUltracode, tail }: EffortLabelProps) {
  const t = useT();
  return (
    <>
      <span className={effort === 'ultra' ? 'tx effort-ultra' : 'tx'}>
        {t(effortLabel(effort, style, model))}
      </span>
      {hasUltracode && <span className="tx">· Ultracode</span>}
      {tail}
    </>
  );
}
