/*
 * Draws the round button that shows an update's progress and takes its next step. The status in
 * the shared snapshot decides whether it appears, what it says and how far the ring is filled, and
 * a click hands over to the controller's `go`.
 */
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon } from '#kit/ui/index.ts';
import { useUpdateController } from './updateAccess.ts';
import './updates.css';
import { progressOf, updateIndicatorKind, updateItemState } from './updateWords.ts';
import { useVersionLabel } from './useVersionLabel.ts';

const RADIUS = 15;
/**
 * The dash is as long as the whole ring, about 94.2, and the offset hides the rest: at a progress
 * of 0.42 it is about 54.7.
 */
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;

/** Stands above the account while there is something to do about an update. */
export function UpdateButton() {
  const t = useT();
  const current = useVersionLabel();
  const updates = useUpdateController();
  if (!updates) return null;
  const { ctl, snap } = updates;
  const kind = updateIndicatorKind(snap.status);
  // Hidden too once the restart has begun, when no step is left.
  if (!kind || snap.restarting) return null;

  const { label, meta, tip, busy } = updateItemState(snap.status, t, { current });
  const isLoading = kind === 'dl';
  return (
    <button
      type="button"
      className={classNames('ud', 'tip-r', kind)}
      aria-label={`${label} · ${meta}`}
      data-tip={tip}
      disabled={busy}
      // A failure shows as the new status.
      onClick={() => void ctl.go().catch(() => undefined)}
    >
      <svg viewBox="0 0 36 36" aria-hidden>
        <circle cx="18" cy="18" r={RADIUS} />
        <circle
          cx="18"
          cy="18"
          r={RADIUS}
          strokeDasharray={CIRCUMFERENCE}
          strokeDashoffset={CIRCUMFERENCE * (1 - progressOf(snap.status))}
          transform="rotate(-90 18 18)"
        />
      </svg>
      <Icon name="upd" size={isLoading ? 14 : 17} />
      <i />
    </button>
  );
}
