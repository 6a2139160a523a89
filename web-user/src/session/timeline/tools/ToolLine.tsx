/*
 * Draws one tool call as a row, and below it the box with its command and output. The kind of the
 * call picks the icon and the verb, and decides whether there is a command at all. A call with
 * neither a command nor text to show gets no toggle and no box, so its row can't be opened.
 */
import { useLang, useT } from '#kit/text/useT.ts';
import { classNames, RowIcon } from '#kit/ui/index.ts';
import { LineCount, type LineCounts } from '#app/sessions/index.ts';
import { Disclosure } from '../rows/Disclosure.tsx';
import { StepRow } from '../rows/StepRow.tsx';
import { useOpened } from '../rows/useOpened.ts';
import { isFailedTool, isToolRunning } from '../toolState.ts';
import { commandText, isShellKind, toolTexts, toolKindIcon, toolKindOf } from './toolKind.ts';
import { ToolOutputBox } from './ToolOutputBox.tsx';
import { shownText, toolChipText, toolMeta, toolTitle, type ToolCall } from './toolText.ts';

export interface ToolLineProps {
  call: ToolCall;
  /** What the call changed, where that is known. */
  changes?: LineCounts;
}

/** One tool call: what it did to what. Opens its command and output. */
export function ToolLine({ call, changes }: ToolLineProps) {
  const t = useT();
  const language = useLang();
  const { tool } = call;
  const [open, toggle] = useOpened(tool.tool_call_id);

  const kind = toolKindOf(tool);
  // Empty for a read or an edit, whose chip then has the full title as its tip, since the chip
  // itself shows only the file's name.
  const command = isShellKind(kind) ? commandText(tool) : '';
  // A command that was replaced by a note such as `<4096 字符>` counts as empty, so that call opens
  // only once it has output.
  const canOpen = command !== '' || shownText(tool) !== '';
  const meta = toolMeta(call, changes, language);

  return (
    <div className={classNames('ar-tool', open && 'open', isFailedTool(tool) && 'warn')}>
      <StepRow
        icon={
          isToolRunning(tool) ? <i className="cx-ring" /> : <RowIcon name={toolKindIcon(kind)} />
        }
        meta={typeof meta === 'object' ? <LineCount {...meta} /> : meta}
        open={open}
        onToggle={canOpen ? toggle : undefined}
      >
        <span className="ar-vb">{t(toolTexts[kind].verb)}</span>
        <span className="chip" data-tip={command || toolTitle(tool, language)}>
          {toolChipText(tool, language)}
        </span>
      </StepRow>
      {canOpen && (
        <Disclosure open={open}>
          <ToolOutputBox tool={tool} />
        </Disclosure>
      )}
    </div>
  );
}
