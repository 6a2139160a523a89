/*
 * Puts the sub-sessions started together under one heading, with a row for each call. The row gets
 * the call's spawn view, and whether the call is still running, which tells a session yet to start
 * from one that never did.
 */
import type { ToolPayload } from '@qd/contracts/events.ts';
import { spawnToolView } from '@qd/core/domain/subagents/spawn.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import { isToolRunning } from '../toolState.ts';
import './SpawnCard.css';
import { SpawnKidRow } from './SpawnKidRow.tsx';

/** The sub-sessions that the agent has started together. */
export function SpawnCard({ tools }: { tools: readonly ToolPayload[] }) {
  const t = useT();
  // Counts calls, not sessions, so one that gave no session is included.
  const label = t(texts.spawned, { n: tools.length });
  return (
    <div className="cap" role="group" aria-label={label}>
      <div className="cap-hd">
        <Icon name="fork" />
        <b>{label}</b>
        <small className="cut">{t(texts.spawnSub)}</small>
      </div>
      <div className="cap-ls">
        {tools.map((tool) => (
          <SpawnKidRow
            key={tool.tool_call_id}
            kid={spawnToolView(tool)}
            starting={isToolRunning(tool)}
          />
        ))}
      </div>
    </div>
  );
}
