import type { TimelineItem, UserItem } from '@qd/core/domain/timelineItem.ts';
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

/** The turns of a conversation. What a turn says is put into words only when it is shown. */
export function chatMapTurns(items: readonly TimelineItem[], isRunning: boolean): ChatTurn[] {
  const starts = items.flatMap(({ kind }, index) => (kind === 'user' ? [index] : []));
  return starts.map((start, index) => {
    const { key, seq } = items[start] as UserItem;
    const own = items.slice(start, starts[index + 1]);
    const isLast = index === starts.length - 1;
    const isWaiting = own.some((item) => item.kind === 'approval' && !item.resolved);
    const state = isWaiting ? 'wait' : isLast && isRunning ? 'run' : 'done';
    return { n: index + 1, key, seq, state, items: own };
  });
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
