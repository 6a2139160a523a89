import type { ToolPayload } from '@qd/contracts/events.ts';
import {
  commandText as rawCommandText,
  targetPath as plainTargetPath,
  toolInputObject,
} from '@qd/core/domain/subagents/stepLabel.ts';
import { EDIT_TOOLS, normalizeToolName } from '@qd/core/domain/subagents/toolName.ts';
import { textOrEmpty } from '@qd/core/json.ts';
import type { TextPair, TextTemplate } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { ROW_ICON_BY_KIND, type RowIconName } from '#kit/ui/index.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import { isTestCommand } from './testCommand.ts';

interface ToolWords {
  verb: TextPair;
  /** While it goes on. */
  doing: TextPair;
  /** What `n` such calls did together. */
  summary: TextTemplate;
}

/** What the user is told of a tool call, whatever the agent calls the tool. The weightiest first. */
export const toolTexts = {
  edit: { verb: commonWords.edit, doing: texts.verbEditing, summary: texts.sumEdit },
  run: { verb: texts.verbRun, doing: texts.verbRunning, summary: texts.sumRun },
  test: { verb: texts.verbCheck, doing: texts.verbChecking, summary: texts.sumTest },
  read: { verb: texts.verbRead, doing: texts.verbReading, summary: texts.sumRead },
  search: { verb: commonWords.search, doing: texts.verbSearching, summary: texts.sumSearch },
  image: { verb: commonWords.view, doing: texts.verbViewing, summary: texts.sumImage },
  shot: { verb: texts.verbShot, doing: texts.verbShooting, summary: texts.sumShot },
  web: { verb: texts.verbWeb, doing: texts.verbWebbing, summary: texts.sumWeb },
  other: { verb: texts.verbCall, doing: texts.verbCalling, summary: texts.sumOther },
} satisfies Record<string, ToolWords>;

export type ToolKind = keyof typeof toolTexts;

const KINDS = Object.keys(toolTexts) as ToolKind[];
const IMAGE_FILE = /\.(?:png|jpe?g|gif|webp|svg|bmp|heic)$/i;
const SCREENSHOT_COMMAND = /\b(?:screenshot|screencapture|shot)\b/;

type Named = Pick<ToolPayload, 'tool' | 'path' | 'input'>;

export function toolKindOf(tool: Named): ToolKind {
  const name = normalizeToolName(tool.tool);
  if (EDIT_TOOLS.has(name)) return 'edit';

  switch (name) {
    case 'Read':
    case 'NotebookRead':
      return IMAGE_FILE.test(targetPath(tool)) ? 'image' : 'read';
    case 'Grep':
    case 'Glob':
    case 'LS':
    case 'ToolSearch':
      return 'search';
    case 'WebSearch':
    case 'WebFetch':
      return 'web';
    case 'Bash': {
      const command = commandText(tool);
      if (SCREENSHOT_COMMAND.test(command)) return 'shot';
      return isTestCommand(command) ? 'test' : 'run';
    }
    default:
      return /screenshot/i.test(name) ? 'shot' : 'other';
  }
}

/** Whether a call may have changed a file. */
export function isFinishedEdit(tool: Named & Pick<ToolPayload, 'phase'>): boolean {
  return tool.phase === 'finished' && toolKindOf(tool) === 'edit';
}

/** The kind that stands for a whole group. */
export function dominantToolKind(kinds: readonly ToolKind[]): ToolKind {
  return KINDS.find((kind) => kinds.includes(kind)) ?? 'other';
}

export function toolKindIcon(kind: ToolKind): RowIconName {
  return kind === 'other' ? 'term' : ROW_ICON_BY_KIND[kind];
}

/** Whether the call runs a command, which its output belongs to. */
export function isShellKind(kind: ToolKind): boolean {
  return kind === 'run' || kind === 'test' || kind === 'shot';
}

/** The file that a call works on. */
export function targetPath(tool: Pick<ToolPayload, 'path' | 'input'>): string {
  return plainTargetPath(tool) || textOrEmpty(toolInputObject(tool).notebook_path);
}

/** The command that a call runs. A long one may have been replaced by a note of its length. */
export function commandText(tool: Pick<ToolPayload, 'input'>): string {
  const text = rawCommandText(tool);
  return /^\s*<\d+ 字符>\s*$/.test(text) ? '' : text;
}
