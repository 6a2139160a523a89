import type { TimelineItem, UserItem } from '@qd/core/domain/fold/timelineItem.ts';
import type { Language } from '@qd/core/text.ts';
import { spawnNoteText, stripMarkdown, toolActivitySummary } from '../timeline/index.ts';
import { chatMapTexts as texts } from './chatMapTexts.ts';

/** A message of the user and all that follows it. */
export interface ChatTurn {
  /** From 1. */
  n: number;
  /** Of the user's message. */
  key: string;
  /** Absent until the service has stored the message. */
  seq?: number;
  state: 'wait' | 'run' | 'done';
  /** The user's message first. */
  items: readonly TimelineItem[];
}

/**
 * The turns of a conversation. Called for each event of a chat that may have 50,000: what a turn says is
 * put into words only when it is shown.
 */
export function chatMapTurns(items: readonly TimelineItem[], isRunning: boolean): ChatTurn[] {
  const turns: (ChatTurn & { items: TimelineItem[] })[] = [];
  let turn: (typeof turns)[number] | undefined;
  for (const item of items) {
    if (item.kind === 'user') {
      const { key, seq } = item;
      turn = { n: turns.length + 1, key, seq, state: 'done', items: [item] };
      turns.push(turn);
    } else if (turn) {
      turn.items.push(item);
      if (item.kind === 'approval' && !item.resolved) turn.state = 'wait';
    }
  }
  if (turn?.state === 'done' && isRunning) turn.state = 'run';
  return turns;
}

/** What the user asked for, in one line. */
export function turnAsk({ items }: ChatTurn, language: Language): string {
  const { text, spawnNote, attachments = [] } = items[0] as UserItem;
  if (spawnNote) return spawnNoteText(spawnNote, language);
  return foldSpace(text) || attachments.map(({ name }) => name).join(' · ');
}

/** What came of it. */
export function turnReply({ items, state }: ChatTurn, language: Language): string {
  if (state === 'run') return texts.working[language];
  if (state === 'wait') return texts.waiting[language];

  const answer = items.findLast(
    (item) => item.kind === 'assistant' && !item.parent && item.text.trim() !== '',
  );
  if (answer?.kind === 'assistant') return replyPlainText(answer.text);
  const tools = items.flatMap((item) => (item.kind === 'tool' ? [item.tool] : []));
  return tools.length > 0 ? toolActivitySummary(tools, language) : '';
}

/** More than three lines can hold, even after a long piece of code. */
const READ_LENGTH = 20_000;

/** An answer without its markup and code, in one line. */
export function replyPlainText(markdown: string): string {
  const prose = markdown.slice(0, READ_LENGTH).replace(/```.*?(?:```|$)/gs, ' ');
  const words = stripMarkdown(prose)
    .replaceAll('|', ' ')
    .replace(/(?<![\w*])([*_])(?=\S)([^*_\n]{1,300})\1(?![\w*])/g, '$2');
  return foldSpace(words);
}

function foldSpace(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}
