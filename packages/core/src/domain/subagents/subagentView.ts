import { isRecord, textOrEmpty } from '../../json.ts';
import type { TextPair } from '../../text.ts';
import { isSubagentTool } from '../../timeline/rows.ts';
import { isSubagentEnded, subagentStatus } from '../../timeline/subagents.ts';
import { stepLabel, subagentStepKind, toolInputObject } from './stepLabel.ts';
import type { SubagentFile, SubagentStep, SubagentView } from './subagents.ts';
import { parseTimeMs } from '../../time.ts';
import type { ToolItem } from '../fold/timelineItem.ts';
import { EDIT_TOOLS, normalizeToolName } from './toolName.ts';

export const SUBTASK_MSG: TextPair = { zh: '子任务', en: 'Subtask' };

/** The view of a subagent, from its tool call with everything below it. */
export function buildSubagentView(item: ToolItem, order: number): SubagentView {
  const { tool, seq, at, endAt } = item;
  const record = tool.subagent ?? {};
  const input = toolInputObject(tool);
  const task = record.description || textOrEmpty(input.description) || record.agent_type;
  const status = subagentStatus(tool);
  const calledAt = parseTimeMs(at);

  return {
    id: tool.tool_call_id,
    seq: seq || undefined,
    order: record.order && record.order > 0 ? record.order : order,
    task: task || SUBTASK_MSG.zh,
    taskMsg: task ? undefined : SUBTASK_MSG,
    brief: record.brief || textOrEmpty(input.prompt) || task || SUBTASK_MSG.zh,
    model: record.model ?? '',
    effort: record.effort,
    status,
    background: Boolean(record.background),
    steps: subagentSteps(item),
    files: subagentFiles(item),
    result: record.summary,
    startedAt: parseTimeMs(record.started_at) ?? calledAt,
    endedAt: isSubagentEnded(status)
      ? (parseTimeMs(record.ended_at) ??
        parseTimeMs(endAt) ??
        endAfter(calledAt, record.duration_ms))
      : undefined,
  };
}

/** What a subagent did itself. What its own subagents did is theirs to show. */
function subagentSteps({ children = [] }: ToolItem): SubagentStep[] {
  return children
    .filter((child) => child.kind === 'tool')
    .map(({ key, tool, at, endAt }) => {
      const isRunning = isSubagentTool(tool)
        ? subagentStatus(tool) === 'run'
        : tool.phase === 'started' || tool.phase === 'output';
      const mentions = Array.isArray(tool.mentions) ? tool.mentions : [];
      return {
        key,
        kind: subagentStepKind(tool),
        text: stepLabel(tool),
        status: isRunning ? 'run' : tool.phase === 'failed' ? 'failed' : 'done',
        startedAt: parseTimeMs(at),
        endedAt: isRunning ? undefined : parseTimeMs(endAt),
        mentions: mentions.length > 0 ? mentions : undefined,
      };
    });
}

/** The files a subagent changed: as it reports them, else from the edits at all depths below it. */
function subagentFiles(item: ToolItem): SubagentFile[] {
  const reported: unknown[] = Array.isArray(item.tool.subagent?.files)
    ? item.tool.subagent.files
    : [];
  const files = reported.flatMap((file) => {
    if (!isRecord(file) || typeof file.path !== 'string') return [];
    const { path, added, removed } = file;
    return { path, add: numberOrNone(added), del: numberOrNone(removed) };
  });
  return files.length > 0 ? files : [...editedPaths(item)].map((path) => ({ path }));
}

function editedPaths({ children = [] }: ToolItem, paths = new Set<string>()): Set<string> {
  for (const child of children) {
    if (child.kind !== 'tool') continue;
    const { tool } = child;
    const path = tool.path || textOrEmpty(toolInputObject(tool).file_path);
    const isEdit = EDIT_TOOLS.has(normalizeToolName(tool.tool)) && tool.phase !== 'failed';
    // A call with a file count is the sum of edits that are listed by themselves.
    if (isEdit && path && !tool.file_count) paths.add(path);
    editedPaths(child, paths);
  }
  return paths;
}

function endAfter(startedAt: number | undefined, durationMs: number | undefined) {
  return startedAt === undefined || !durationMs ? undefined : startedAt + durationMs;
}

function numberOrNone(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined;
}
