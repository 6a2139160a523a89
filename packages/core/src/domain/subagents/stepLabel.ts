import type { SubagentRecord, ToolPayload } from '@qd/contracts/events.ts';
import { isRecord, textOrEmpty } from '../../json.ts';
import { cutText, formatPair, type TextPair } from '../../text.ts';
import { isSubagentTool } from '../../timeline/rows.ts';
import { EDIT_TOOLS, normalizeToolName } from './toolName.ts';

export type StepKind =
  | 'agent'
  | 'warn'
  | 'edit'
  | 'read'
  | 'run'
  | 'search'
  | 'web'
  | 'shot'
  | 'other';

const COMMAND_MAX = 80;

/** What a step did, with `{what}` and, where that is unknown, without. */
const texts = {
  run: { zh: '运行 {what}', en: 'Ran {what}' },
  runAny: { zh: '运行命令', en: 'Run command' },
  read: { zh: '读取 {what}', en: 'Read {what}' },
  readAny: { zh: '读取文件', en: 'Read file' },
  search: { zh: '搜索 {what}', en: 'Searched {what}' },
  searchAny: { zh: '搜索', en: 'Search' },
  open: { zh: '访问 {what}', en: 'Opened {what}' },
  openAny: { zh: '访问网页', en: 'Open web page' },
  delegate: { zh: '委派子任务 {what}', en: 'Delegated subtask {what}' },
  delegateAny: { zh: '委派子任务', en: 'Delegate subtask' },
  edit: { zh: '编辑 {what}', en: 'Edited {what}' },
  editAny: { zh: '编辑文件', en: 'Edit file' },
  updateList: { zh: '更新任务清单', en: 'Update task list' },
} satisfies Record<string, TextPair>;

export function subagentStepKind(tool: ToolPayload): StepKind {
  if (isSubagentTool(tool)) return 'agent';
  if (tool.phase === 'failed') return 'warn';

  const name = normalizeToolName(tool.tool);
  if (EDIT_TOOLS.has(name)) return 'edit';
  switch (name) {
    case 'Read':
    case 'NotebookRead':
      return 'read';
    case 'Bash':
      return 'run';
    case 'Grep':
    case 'Glob':
    case 'WebSearch':
      return 'search';
    case 'WebFetch':
      return 'web';
    default:
      return /shot/i.test(tool.tool) ? 'shot' : 'other';
  }
}

/** One line that tells what a tool call did. */
export function stepLabel(tool: ToolPayload): TextPair {
  if (tool.subagent) return subagentLabel(tool.subagent);

  const input = toolInputObject(tool);
  const name = normalizeToolName(tool.tool);
  switch (name) {
    case 'Bash':
      return labelOf(texts.run, texts.runAny, shortCommand(commandText(tool)));
    case 'Read':
      return labelOf(texts.read, texts.readAny, fileBaseName(targetPath(tool)));
    case 'Grep':
    case 'Glob':
    case 'WebSearch': {
      const query = textOrEmpty(input.pattern) || textOrEmpty(input.query);
      return labelOf(texts.search, texts.searchAny, query);
    }
    case 'WebFetch':
      return labelOf(texts.open, texts.openAny, textOrEmpty(input.url).replace(/^https?:\/\//, ''));
    case 'Task':
    case 'Agent':
      return labelOf(texts.delegate, texts.delegateAny, textOrEmpty(input.description));
    case 'TodoWrite':
      return texts.updateList;
    default: {
      if (EDIT_TOOLS.has(name)) {
        return labelOf(texts.edit, texts.editAny, fileBaseName(targetPath(tool)));
      }
      const label = [tool.tool, inputSummary(tool.input)].filter(Boolean).join(' ');
      return { zh: label, en: label };
    }
  }
}

/** The Chinese side, which exported transcripts use. */
export function stepLabelText(tool: ToolPayload): string {
  return stepLabel(tool).zh;
}

function subagentLabel(subagent: SubagentRecord): TextPair {
  const isWorkflow = subagent.task_type === 'local_workflow';
  const name = isWorkflow ? subagent.workflow_name : subagent.agent_type;
  const namePart = name ? ` ${name}` : '';
  const { description } = subagent;
  return {
    zh: `${isWorkflow ? '工作流' : '子代理'}${namePart}${description ? `：${description}` : ''}`,
    en: `${isWorkflow ? 'Workflow' : 'Subagent'}${namePart}${description ? `: ${description}` : ''}`,
  };
}

/** A call's input, when it is a record and not plain text. */
export function toolInputObject({ input }: Pick<ToolPayload, 'input'>): Record<string, unknown> {
  return isRecord(input) ? input : {};
}

export function commandText(tool: Pick<ToolPayload, 'input'>): string {
  return textOrEmpty(tool.input) || textOrEmpty(toolInputObject(tool).command);
}

/** The first command of a script that does something: no comment, no change of directory. */
function shortCommand(text: string): string {
  const line = text
    .split('\n')
    .map((part) => part.trim())
    .find((part) => part !== '' && !part.startsWith('#'));
  const [first = '', second] = (line ?? '')
    .split(/&&|\|\||[;|]/)
    .map((part) => part.trim())
    .filter((part) => part !== '');
  const command = second !== undefined && /^cd\s/.test(first) ? second : first;
  return command.length > COMMAND_MAX ? `${cutText(command, COMMAND_MAX)}…` : command;
}

/** What an unknown tool worked on, as far as its input tells. */
function inputSummary(input: unknown): string {
  if (!isRecord(input)) return textOrEmpty(input);
  const { command, file_path: filePath, path, pattern, url } = input;
  return textOrEmpty(command ?? filePath ?? path ?? pattern ?? url);
}

export function fileBaseName(path: string): string {
  return path.split('/').findLast((part) => part !== '') ?? path;
}

export function targetPath(tool: Pick<ToolPayload, 'path' | 'input'>): string {
  const input = toolInputObject(tool);
  return textOrEmpty(tool.path) || textOrEmpty(input.file_path) || textOrEmpty(input.path);
}

function labelOf(form: TextPair, plain: TextPair, what: string): TextPair {
  return what === '' ? plain : formatPair(form, { what });
}
