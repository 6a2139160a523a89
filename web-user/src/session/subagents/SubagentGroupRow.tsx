import { useT } from '#kit/text/useT.ts';
import { classNames, RowIcon, Shimmer } from '#kit/ui/index.ts';
import { RunPart } from '../timeline/index.ts';
import { SubagentAvatar, SubagentSpinner } from './SubagentAvatar.tsx';
import './subagents.css';
import { subagentTexts as texts } from './subagentTexts.ts';
import { summarizeSubagentGroup } from './summarizeSubagentGroup.ts';
import { useSubagentViews } from './useSubagentViews.ts';

/** What the rows of subagents need of their page. */
export interface SubagentRowEnv {
  sessionId: string;
  /** Shows a subagent, by its tool call, beside the chat. Absent where there is no room for that. */
  open?: (toolCallId: string) => void;
}

export interface SubagentGroupRowProps {
  env: SubagentRowEnv;
  /** The tool calls that started them. */
  ids: readonly string[];
}

/** Subagents that were started one after the other, as one line. */
export function SubagentGroupRow({ env: { sessionId, open }, ids }: SubagentGroupRowProps) {
  const t = useT();
  const views = useSubagentViews(sessionId, ids);
  if (views.length === 0) return null;

  const { allDone, label, count } = summarizeSubagentGroup(views, t);
  return (
    <RunPart kind="act">
      <div className="ar-row sa-row" data-testid="subagent-row" data-done={allDone || undefined}>
        <span className="ar-ico">{allDone ? <RowIcon name="check" /> : <SubagentSpinner />}</span>
        <span className={classNames('ar-lb', !allDone && 'qd-shim')}>
          {allDone ? label : <Shimmer text={label} />}
        </span>
        <span className="sa-all">
          {views.map(({ id, pal, name, status, task }) => (
            <button
              key={id}
              type="button"
              data-agent={id}
              data-tip={`${name} · ${task}`}
              aria-label={t(texts.openSubagentName, { name, task })}
              disabled={!open}
              onClick={() => open?.(id)}
            >
              <SubagentAvatar pal={pal} size={14} run={status === 'run'} />
            </button>
          ))}
        </span>
        {count && <span className="ar-mt">{count}</span>}
      </div>
    </RunPart>
  );
}
