import { memo } from 'react';
import { useT } from '#kit/text/useT.ts';
import { RunPart } from '../rows/RunPart.tsx';
import { timelineTexts } from '../timelineTexts.ts';
import { LiveLabel } from './LiveLabel.tsx';

/** Ends the transcript while the agent works and shows nothing of it. */
export const PlanningLine = memo(function PlanningLine() {
  const t = useT();
  return (
    <RunPart kind="live" state="run">
      <LiveLabel label={t(timelineTexts.planning)} />
    </RunPart>
  );
});
