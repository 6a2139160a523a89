/*
 * Draws one entry of a plan as a button with a badge, a title and a status, and unfolds the detail
 * if there is one. An entry without a detail keeps its button disabled. The status, pending when
 * not given, picks the badge, the wording and the colour.
 */
import type { PlanEntry } from '@qd/core/domain/fold/timelineItem.ts';
import type { TextPair } from '@qd/core/text.ts';
import { use, useState } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, classNames, RowIcon, type RowIconName } from '#kit/ui/index.ts';
import { Collapse } from '../rows/Collapse.tsx';
import { PlanOwnerContext } from '../rows/rowContexts.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';

type PlanStatus = NonNullable<PlanEntry['status']>;

/**
 * `satisfies` requires a text for every status, so a new status fails to compile until it has one
 * here.
 */
export const planStatusTexts = {
  pending: texts.planPending,
  in_progress: texts.planRunning,
  completed: commonWords.done,
  failed: texts.planFailed,
  skipped: texts.planSkipped,
} satisfies Record<PlanStatus, TextPair>;

const STATUS_CLASSES: Partial<Record<PlanStatus, string>> = { completed: 'ok', failed: 'bad' };

/** What is still to do shows its number instead. */
const BADGE_ICONS: Partial<Record<PlanStatus, RowIconName>> = {
  completed: 'check',
  failed: 'close',
  skipped: 'minus',
};

export interface PlanItemProps {
  item: PlanEntry;
  /** Its place in the plan, from 1. */
  number: number;
  /** The agent is at work. */
  live: boolean;
}

export function PlanItem({ item, number, live }: PlanItemProps) {
  const t = useT();
  const { owner } = use(PlanOwnerContext);
  const [open, setOpen] = useState(false);

  // The active title is shown only while the item is in progress, and an empty one falls back to
  // `title`.
  const { title = '', active_title: activeTitle, status = 'pending', detail } = item;
  const isActive = status === 'in_progress';
  // The owner is looked up by the plain title, even while the active one is shown.
  const ownerLabel = owner?.(title, isActive);
  // Only completed, failed and skipped items show their status as text. For the others it is there
  // for screen readers alone, as the badge already shows their number.
  const isOver = status !== 'pending' && !isActive;

  return (
    <div className="ar-pi" data-status={status}>
      <button
        type="button"
        className="ar-pi-h"
        aria-expanded={detail ? open : undefined}
        disabled={!detail}
        onClick={() => setOpen(!open)}
      >
        <PlanStatusBadge status={status} number={number} turns={live && isActive} />
        <span className="ar-pi-t">
          <AnyText>{(isActive && activeTitle) || title}</AnyText>
          {ownerLabel && <small>{ownerLabel}</small>}
        </span>
        <span className={isOver ? classNames('ar-pi-s', STATUS_CLASSES[status]) : 'sr-only'}>
          {t(planStatusTexts[status])}
        </span>
        {detail && <RowIcon name="chev" className="ar-cv" />}
      </button>
      {detail && (
        <Collapse open={open}>
          <p className="ar-pi-d">
            <AnyText>{detail}</AnyText>
          </p>
        </Collapse>
      )}
    </div>
  );
}

interface PlanStatusBadgeProps {
  status: PlanStatus;
  number: number;
  /**
   * Needs both a live agent and an item in progress, so a plan left in the middle doesn't turn.
   */
  turns: boolean;
}

function PlanStatusBadge({ status, number, turns }: PlanStatusBadgeProps) {
  // Pending and running items have no icon and fall back to the number.
  const icon = BADGE_ICONS[status];
  return (
    <i className={classNames('ar-pb', turns && 'on')} aria-hidden>
      {icon ? <RowIcon name={icon} /> : number}
    </i>
  );
}
