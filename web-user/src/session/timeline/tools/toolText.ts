import type { ToolPayload } from '@qd/contracts/events.ts';
import { fileBaseName, toolInputObject } from '@qd/core/domain/subagents/stepLabel.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import type { StepRecord } from '@qd/core/domain/fold/timelineItem.ts';
import { LOCAL_TOOL_PREFIX } from '@qd/core/domain/subagents/toolName.ts';
import { isRecord, textOrEmpty } from '@qd/core/json.ts';
import { formatMessage, type Language } from '@qd/core/text.ts';
import { isSubagentTool } from '@qd/core/timeline/rows.ts';
import { INTERRUPTED_TEXT, isInterrupted, type LineCounts } from '#app/sessions/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { middleEllipsis } from '#kit/text/width.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import { isFailedTool, isToolRunning } from '../toolState.ts';
import {
  commandText,
  isShellKind,
  targetPath,
  toolTexts,
  toolKindOf,
  type ToolKind,
} from './toolKind.ts';

/** A tool call with what is known of its time. */
export interface ToolCall {
  tool: ToolPayload;
  at?: string;
  endAt?: string;
}

/** What a call worked on: a file, a pattern, an address, a command. */
export function toolTitle(tool: ToolPayload, language: Language): string {
  const input = toolInputObject(tool);
  const kind = toolKindOf(tool);
  switch (kind) {
    case 'read':
    case 'image':
    case 'edit':
      return targetPath(tool) || tool.tool;
    case 'search':
      return [input.pattern, input.query, input.path].map(textOrEmpty).find(Boolean) ?? tool.tool;
    case 'web': {
      const address = textOrEmpty(input.url) || textOrEmpty(input.query);
      return address.replace(/^https?:\/\//i, '') || tool.tool;
    }
    case 'run':
    case 'test':
    case 'shot':
      return (
        commandTitle(commandText(tool)) ||
        textOrEmpty(input.description).trim() ||
        texts.command[language]
      );
    case 'other':
      return tool.tool;
    default:
      return kind satisfies never;
  }
}

/** The first line of a command, without the change to its folder. */
function commandTitle(command: string): string {
  const title = command.replace(/^\s*cd\s+(?:"[^"]*"|'[^']*'|\\.|[^\s&;|"'\\])+\s*&&\s*/, '');
  return title.trim().split('\n', 1)[0]?.trim() ?? '';
}

/** The title as short as a chip needs it: of a file its name. */
export function toolChipText(tool: ToolPayload, language: Language): string {
  const title = toolTitle(tool, language);
  return isFileKind(toolKindOf(tool)) ? middleEllipsis(fileBaseName(title)) : title;
}

/** What stands at the right edge of a call's line. */
export function toolMeta(
  { tool, at, endAt }: ToolCall,
  changes: LineCounts | undefined,
  language: Language,
): string | LineCounts | undefined {
  const kind = toolKindOf(tool);
  if (isToolRunning(tool)) return undefined;
  if (isInterrupted(tool)) return INTERRUPTED_TEXT[language];
  if (kind === 'edit' && changes) return changes;
  if (isFailedTool(tool))
    return (kind === 'test' ? texts.checkFailed : commonWords.failed)[language];

  if (isShellKind(kind)) {
    const lastedMs = (parseTimeMs(endAt) ?? 0) - (parseTimeMs(at) ?? Infinity);
    if (lastedMs <= 0) return undefined;
    const seconds = lastedMs / 1000;
    const s = seconds < 10 ? seconds.toFixed(1) : Math.round(seconds);
    return formatMessage(texts.durSec, language, { s });
  }
  const output = outputText(tool);
  if (output === '' || (kind !== 'read' && kind !== 'search')) return undefined;
  const n = output.split('\n').length.toLocaleString('en-US');
  return formatMessage(kind === 'read' ? texts.metaLines : texts.metaHits, language, { n });
}

/** What a call brought back, without the empty lines at its end. */
export function outputText({ output }: Pick<ToolPayload, 'output'>): string {
  // Looks back first, or a long run of empty lines in the middle would be walked again and again.
  return textOrEmpty(output).replace(/(?<![\r\n])[\r\n]+$/, '');
}

/** What a call brought back. Of an edit that has brought nothing back yet, what it is to change. */
export function shownText(tool: ToolPayload): string {
  const output = outputText(tool);
  if (output !== '' || toolKindOf(tool) !== 'edit') return output;
  const input = toolInputObject(tool);
  const edits: unknown[] = Array.isArray(input.edits) ? input.edits : [input];
  return edits
    .filter(isRecord)
    .flatMap(({ old_string, new_string, content }) => [
      markedLines('-', old_string),
      markedLines('+', new_string ?? content),
    ])
    .filter(Boolean)
    .join('\n');
}

function markedLines(mark: string, text: unknown): string {
  const lines = outputText({ output: text });
  return lines && mark + lines.replaceAll('\n', `\n${mark}`);
}

/**
 * One line for all calls of a group: which files were read, how many commands were run. Of calls that all
 * came to nothing, it names the last.
 */
export function toolActivitySummary(tools: readonly ToolPayload[], language: Language): string {
  const done = tools.filter((tool) => !cameToNothing(tool));
  const last = tools.at(-1);
  if (last && done.length === 0) {
    return `${toolTexts[toolKindOf(last)].verb[language]} ${toolChipText(last, language)}`;
  }

  const targets = new Map<ToolKind, Set<string>>();
  for (const tool of done) {
    const kind = toolKindOf(tool);
    const target = (isFileKind(kind) && targetPath(tool)) || tool.tool_call_id;
    targets.set(kind, (targets.get(kind) ?? new Set()).add(target));
  }

  const phrases: string[] = [];
  for (const [kind, { size }] of targets) {
    const delegated = kind === 'other' ? tools.filter(isSubagentTool).length : 0;
    const n = size - delegated;
    if (n > 0) phrases.push(formatMessage(toolTexts[kind].summary, language, { n }));
    if (delegated > 0) phrases.push(formatMessage(texts.sumDelegated, language, { n: delegated }));
  }
  return phrases
    .join(texts.sumSep[language])
    .replace(/(?<=, )[A-Z]/g, (letter) => letter.toLowerCase());
}

/** A call that the user refused, for instance. A command that ran has an exit code. */
function cameToNothing(tool: ToolPayload): boolean {
  return tool.phase === 'failed' && tool.exit_code === undefined && !isSubagentTool(tool);
}

/** A step's own title, unless it only repeats the names of tools. */
export function stepTitle(
  step: StepRecord | undefined,
  tools: readonly ToolPayload[],
): string | undefined {
  if (!step?.title) return undefined;
  const isMade = step.title_source === 'tool_summary' && TOOL_NAMES.test(step.title);
  return isMade && tools.some((tool) => toolKindOf(tool) !== 'other') ? undefined : step.title;
}

const TOOL_NAMES = new RegExp(
  `调用 (?:exec|read|write|edit|glob|grep|bash_output|kill_shell)(?![a-zA-Z_])|${LOCAL_TOOL_PREFIX}`,
);

/** How many calls failed; nothing when none did. */
export function failCountText(tools: readonly ToolPayload[], language: Language) {
  const n = tools.filter(isFailedTool).length;
  return n > 0 ? formatMessage(texts.failCount, language, { n }) : undefined;
}

function isFileKind(kind: ToolKind): boolean {
  return kind === 'read' || kind === 'image' || kind === 'edit';
}
