import { AUTO_RESUME_SWITCH_MSG } from '@qd/core/domain/notices/autoResume.ts';
import { compactionNote, modelSwitchNoticeParts } from '@qd/core/domain/notices/modelSwitch.ts';
import type {
  ModelSwitchItem,
  TimelineItem,
  ToolItem,
  UserItem,
} from '@qd/core/domain/fold/timelineItem.ts';
import type { ToolPayload } from '@qd/contracts/events.ts';
import { diffLineCounts } from '#app/sessions/index.ts';
import { currentLang, translate } from '#kit/text/language.ts';
import type { FileDiff } from '../rows/rowContexts.ts';
import { spawnNoteText } from '../spawnNoteText.ts';
import { isFinishedEdit } from '../tools/index.ts';
import { isFailedTool } from '../toolState.ts';
import { transcriptExportTexts as texts } from './transcriptExportTexts.ts';

export interface TranscriptExportOptions {
  title: string;
  project?: string;
  /** The agent's name. */
  agent: string;
  model?: string;
  /** Says in a few words what a tool call did. */
  stepLabel: (tool: ToolPayload) => string;
  /** What the last turn has changed. */
  lastTurnFiles?: readonly FileDiff[];
}

/** A session's conversation as one Markdown document. */
export function exportTranscriptMarkdown(
  items: readonly TimelineItem[],
  { title, project, agent, model, stepLabel, lastTurnFiles = [] }: TranscriptExportOptions,
): string {
  // A turn that goes on may have changed them since the last result.
  const lastChange = items.findLast(
    (item) => item.kind === 'result' || (item.kind === 'tool' && isFinishedEdit(item.tool)),
  );
  const source = [project, agent, model].filter(Boolean).join(' · ');
  const lines = [`# ${title}`, '', `> ${source}`, ''];

  for (const [position, item] of items.entries()) {
    if (item.kind === 'tool') {
      lines.push(`- ${stepMark(item)} ${stepLabel(item.tool)}`);
      if (items[position + 1]?.kind !== 'tool') lines.push('');
      continue;
    }
    const block = blockOf(item, agent, item === lastChange ? lastTurnFiles : []);
    if (block) lines.push(block, '');
  }
  return `${lines.join('\n').trim()}\n`;
}

function stepMark({ tool }: ToolItem): string {
  if (isFailedTool(tool)) return '!';
  return tool.phase === 'finished' ? '✓' : '·';
}

function blockOf(item: TimelineItem, agent: string, diffs: readonly FileDiff[]): string {
  switch (item.kind) {
    case 'user':
      return userBlock(item);
    case 'assistant':
      // Files exported in either language look the same, except for what the user reads first.
      return item.text && `**${agent}**：${behindName(item.text)}`;
    case 'mswitch':
      return `_${switchText(item)}_`;
    case 'result':
      return diffs.length > 0 ? diffBlock(diffs) : fileBlock(item.files ?? []);
    default:
      return '';
  }
}

function userBlock({ text, spawnNote, autoResume, noteMsg, noteLabel }: UserItem): string {
  const language = currentLang();
  if (spawnNote) return `_${spawnNoteText(spawnNote, language)}_`;
  if (autoResume) return `_${noteMsg?.[language] ?? (noteLabel || AUTO_RESUME_SWITCH_MSG.zh)}_`;
  return text && translate(texts.you, { text: behindName(text) });
}

/** A heading, list, table or code block only counts as one on a line of its own. */
const BLOCK_START = /^(?: {0,3}(?:#{1,6}\s|[-+*]\s|\d+[.)]\s|[>|]|```|~~~)| {4}|\t)/;

function behindName(text: string): string {
  return BLOCK_START.test(text) ? `\n\n${text}` : text;
}

function switchText(item: ModelSwitchItem): string {
  const { pre, name, post } = modelSwitchNoticeParts(item);
  const note = compactionNote(item).zh;
  return pre + name + post + (note && ` · ${note}`);
}

function diffBlock(diffs: readonly FileDiff[]): string {
  const files = diffs.map(({ path, patch }) => ({ path, ...diffLineCounts(patch) }));
  const sum = (side: 'added' | 'removed') => files.reduce((total, file) => total + file[side], 0);
  return [
    translate(texts.changesStat, { add: sum('added'), del: sum('removed') }),
    ...files.map(({ path, added, removed }) => `- \`${path}\` +${added} −${removed}`),
  ].join('\n');
}

function fileBlock(paths: readonly string[]): string {
  if (paths.length === 0) return '';
  return [
    translate(texts.changesFiles, { n: paths.length }),
    ...paths.map((path) => `- \`${path}\``),
  ].join('\n');
}
