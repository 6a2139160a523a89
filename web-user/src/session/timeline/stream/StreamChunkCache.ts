import { splitAnswerChunks, type AnswerChunks } from '@qd/core/domain/agent-text/answerChunks.ts';
import { stripLeakedToolMarkup } from '@qd/core/domain/agent-text/leakedToolMarkup.ts';
import { collectRefs, EMPTY_REFS, type MarkdownRefs } from '#kit/markdown/index.ts';

interface StreamedAnswer {
  /** As it was received. */
  text: string;
  /** Without tool calls that the agent wrote as text. */
  shown: string;
  chunks: AnswerChunks;
  refs: MarkdownRefs;
}

const NO_CHUNKS: AnswerChunks = { chunks: [], committed: 0, committedLength: 0 };

/**
 * The answers of a session that are being written, cut as they will be cut once they are stored. What
 * can't change any more stays the same object while the rest of the answer arrives.
 */
export class StreamChunkCache {
  private readonly answers = new Map<string, StreamedAnswer>();

  chunks(messageId: string, text: string): AnswerChunks {
    return this.entry(messageId, text).chunks;
  }

  /** What the links and footnotes of the whole answer refer to, as far as it is there. */
  refs(messageId: string, text: string): MarkdownRefs {
    return this.entry(messageId, text).refs;
  }

  entry(messageId: string, text: string): StreamedAnswer {
    const before = this.answers.get(messageId);
    if (before?.text === text) return before;

    const shown = stripLeakedToolMarkup(text, { streaming: true });
    const entry = {
      text,
      shown,
      chunks: shown === '' ? NO_CHUNKS : splitAnswerChunks(shown, before?.chunks),
      refs: refsOf(shown, before),
    };
    this.answers.set(messageId, entry);
    return entry;
  }

  /** Forgets all other answers. */
  prune(liveIds: ReadonlySet<string>): void {
    for (const messageId of this.answers.keys()) {
      if (!liveIds.has(messageId)) this.answers.delete(messageId);
    }
  }
}

function refsOf(shown: string, before: StreamedAnswer | undefined): MarkdownRefs {
  if (before === undefined || !shown.startsWith(before.shown)) {
    return collectRefs(shown, EMPTY_REFS, true);
  }
  // Only a finished line defines something.
  const hasNewLine = shown.includes('\n', before.shown.length);
  return hasNewLine ? collectRefs(shown, before.refs, true) : before.refs;
}
