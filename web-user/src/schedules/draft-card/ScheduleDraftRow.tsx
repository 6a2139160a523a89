import type { ScheduleRow } from '@qd/core/timeline/rows.ts';
import { ScheduleDraftCard } from './ScheduleDraftCard.tsx';

function ScheduleDraftRow({ row }: { row: ScheduleRow }) {
  const { draft, revision, deleted } = row;
  return (
    <div className="tl-card">
      <ScheduleDraftCard draft={draft} revision={revision} deleted={deleted} />
    </div>
  );
}

/** Draws the rows of kind `schedule`. */
export const SCHEDULE_ROW_RENDERERS = { schedule: ScheduleDraftRow };
