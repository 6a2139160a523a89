/*
 * Shows the calls of one step as a single line that opens into a ToolLine for each call. The
 * step's status decides whether the group is running or failed; without a step, the calls
 * themselves decide. A running group has a live label, and a finished one has the step's title or
 * a summary of its calls. The diffs matched to the calls feed both the group's total and the
 * counts on single lines.
 */
import type { StepRecord } from '@qd/core/domain/fold/timelineItem.ts';
import { useMemo, useState, type AnimationEvent, type ReactNode } from 'react';
import { LineCount, runResultSummary } from '#app/sessions/index.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import { truncateEnd } from '#kit/text/width.ts';
import { classNames, RowIcon } from '#kit/ui/index.ts';
import { sumCounts } from '../diffCounts.ts';
import { Disclosure } from '../rows/Disclosure.tsx';
import type { FileDiff } from '../rows/rowContexts.ts';
import { StepRow } from '../rows/StepRow.tsx';
import { useOpened } from '../rows/useOpened.ts';
import { LiveText } from '../stream/LiveLabel.tsx';
import { isFailedTool, isToolRunning } from '../toolState.ts';
import { editDiffsOfGroup } from './editDiffs.ts';
import { dominantToolKind, toolTexts, toolKindIcon, toolKindOf } from './toolKind.ts';
import { ToolLine } from './ToolLine.tsx';
import './tools.css';
import {
  failCountText,
  stepTitle,
  toolActivitySummary,
  toolChipText,
  type ToolCall,
} from './toolText.ts';

export interface ActionGroupProps {
  calls: readonly ToolCall[];
  /** What the service says of the step that the calls belong to. */
  step?: StepRecord;
  /** What the turn has changed, where that is known. */
  diffs?: readonly FileDiff[];
}

/** In columns. Of a command, the beginning tells most. */
const DOING_WIDTH = 48;
/**
 * One shared array, since a new one at each render would make the memo of `changes` run again each
 * time.
 */
const NO_DIFFS: readonly FileDiff[] = [];

/** The calls of one step as one line, which opens them one by one. */
export function ActionGroup({ calls, step, diffs = NO_DIFFS }: ActionGroupProps) {
  const t = useT();
  const language = useLang();
  // Keyed by the first call, whose id stays the same when more calls join the group.
  const [open, toggle] = useOpened(`group ${calls[0]?.tool.tool_call_id}`);

  const tools = useMemo(() => calls.map(({ tool }) => tool), [calls]);
  // Of several calls at work, the latest one is named.
  const current = tools.findLast(isToolRunning);
  const running = step ? step.status === 'running' : current !== undefined;
  const failed = step ? step.status === 'failed' : tools.some(isFailedTool);
  const [lands, endLanding] = useLanding(running);

  // No diffs are matched while the group runs, so line counts appear only once it has ended.
  const changes = useMemo(
    () => editDiffsOfGroup(tools, running ? NO_DIFFS : diffs),
    [tools, running, diffs],
  );

  const title = stepTitle(step, tools);
  const doing = current && [
    t(toolTexts[toolKindOf(current)].doing),
    truncateEnd(toolChipText(current, language), DOING_WIDTH),
  ];
  const liveLabel = running ? (title ?? doing?.join(' ')) : undefined;

  function meta(): ReactNode {
    // The first that applies wins: the step's own result, then failures, then changed lines. A
    // group with edits and one failed call therefore shows "1 failed" and no line count, unless
    // its step has a result.
    const result = runResultSummary(step);
    if (result) return 'text' in result ? result.text : <LineCount {...result} />;
    const failures = running ? undefined : failCountText(tools, language);
    if (failures !== undefined) return failures;
    return changes.length > 0 && <LineCount {...sumCounts(changes)} />;
  }

  return (
    <div
      className={classNames(
        'ar-act',
        open && 'open',
        running && 'run',
        failed && 'warn',
        lands && 'land',
      )}
      onAnimationEnd={endLanding}
    >
      <StepRow
        icon={<RowIcon name={toolKindIcon(dominantToolKind(tools.map(toolKindOf)))} />}
        meta={meta()}
        open={open}
        onToggle={toggle}
      >
        {liveLabel === undefined ? (
          <span className="ar-lb">{title ?? toolActivitySummary(tools, language)}</span>
        ) : (
          <LiveText label={liveLabel} />
        )}
      </StepRow>
      <Disclosure open={open}>
        <div className="ar-tools">
          {calls.map((call) => {
            const id = call.tool.tool_call_id;
            const own = changes.find(({ lastToolId }) => lastToolId === id);
            return <ToolLine key={id} call={call} changes={own} />;
          })}
        </div>
      </Disclosure>
    </div>
  );
}

/** Whether work has just ended, until that has been shown, and the listener for that. */
function useLanding(running: boolean) {
  const [state, setState] = useState({ running, lands: false });
  // Set during render, so React renders again before the end of work is painted without its
  // effect. The condition stops this from looping. A group that mounts already finished never
  // lands.
  if (state.running !== running) setState({ running, lands: !running });

  const endLanding = ({ animationName }: AnimationEvent) => {
    // Animations of child elements bubble up to this listener too, so the name is checked.
    if (animationName === 'ar-land') setState({ running, lands: false });
  };
  return [state.lands, endLanding] as const;
}
