import { statusMarkLabel, type StatusKind } from '#app/session-lists/index.ts';
import { BACKGROUND_TEXT } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Spinner } from '#kit/ui/index.ts';
import './marks.css';

export interface StatusMarkProps {
  id?: string;
  /** Nothing is drawn for the empty one. */
  kind: StatusKind;
  /** What runs are subagents of a turn that has ended. */
  isBackground?: boolean;
}

/** What there is to know of a chat at a glance, or of many. */
export function StatusMark({ id, kind, isBackground = false }: StatusMarkProps) {
  const t = useT();
  if (kind === '') return null;
  const label = t(kind === 'run' && isBackground ? BACKGROUND_TEXT : statusMarkLabel(kind));
  if (kind === 'wait')
    return (
      <span id={id} className="mk mk-wait">
        {label}
      </span>
    );
  return (
    <span id={id} className={`mk mk-${kind}`} role="img" aria-label={label} title={label}>
      {kind === 'run' && <Spinner size={12} />}
    </span>
  );
}
