import type { CSSProperties } from 'react';
import { classNames } from '#kit/ui/index.ts';
import { SubagentGlyph, type SubagentGlyphName } from './SubagentGlyph.tsx';
import './subagents.css';
import { usePhaseOffset } from './usePhaseOffset.ts';

export interface SubagentAvatarProps {
  pal: SubagentGlyphName;
  /** In pixels. */
  size?: number;
  /** It pulses while the subagent works. */
  run?: boolean;
  className?: string;
}

/** The sign of a subagent. Its name always stands beside it or in a tooltip. */
export function SubagentAvatar({ run = false, ...props }: SubagentAvatarProps) {
  // An animation starts with its element, so one that begins to pulse must be new to be in step.
  return run ? <PulsingAvatar {...props} /> : <StillAvatar {...props} />;
}

function PulsingAvatar({ className, ...props }: SubagentAvatarProps) {
  const phase = usePhaseOffset(BEAT_MS);
  return <StillAvatar {...props} className={classNames('run', className)} phase={phase} />;
}

function StillAvatar({
  pal,
  size = 18,
  className,
  phase,
}: SubagentAvatarProps & { phase?: string }) {
  return (
    <span
      className={classNames('sa-av', `ag-${pal}`, className)}
      style={{ '--s': `${size}px`, '--ph': phase } as CSSProperties}
      aria-hidden="true"
    >
      <SubagentGlyph name={pal} />
    </span>
  );
}

// The lengths of the two animations, as `tokens.css` has them.
const BEAT_MS = 1100;
const SPIN_MS = 800;

export interface SubagentSpinnerProps {
  /** In pixels. */
  size?: number;
  /** A colour in the words of CSS. */
  color?: string;
}

/** The ring that turns while subagents work. */
export function SubagentSpinner({ size = 13, color }: SubagentSpinnerProps) {
  const phase = usePhaseOffset(SPIN_MS);
  return (
    <i
      className="sa-spin"
      style={{ '--s': `${size}px`, '--ph': phase, '--c': color } as CSSProperties}
      aria-hidden="true"
    />
  );
}
